import type { ReactNode } from "react";

/** What an add-on shows below the lists of a site's overview. */
export interface AddonSection {
  /** Identifies the section too. */
  title: string;
  tooltip?: ReactNode;
  /** Without it, the section is not shown. */
  component?: ReactNode;
}

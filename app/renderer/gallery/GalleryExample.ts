import type { ReactNode } from "react";

/**
 * One control in one state. Its name is "Button" or "Button: disabled". The page draws it once for each theme, so ids and
 * names of radio groups come from `useId`.
 */
export interface GalleryExample {
  name: string;
  render: () => ReactNode;
  /** In pixels, for controls that fill their place. */
  width?: number;
}

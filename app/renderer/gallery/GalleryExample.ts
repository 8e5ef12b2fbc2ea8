import type { ReactNode } from "react";

/**
 * One control in one state, with a name like "Button" or "Button: disabled". The page may render it once for each
 * theme, so use `useId` for ids and for names of radio groups.
 */
export interface GalleryExample {
  name: string;
  render: () => ReactNode;
  /** In pixels, for controls that fill their container. */
  width?: number;
}

import { endpoints } from "../../shared/constants/endpoints.ts";
import type { IconId } from "./IconComponents.ts";

export interface ProductEntry {
  name: string;
  iconId: IconId;
  description: string;
  href: string;
}

export interface ProductCategoryEntry {
  name: string;
  products: readonly ProductEntry[];
}

const productPage = (name: string) => `${endpoints.makerWebsite}/${name}/`;

/** The maker's other products. */
export const products: readonly ProductCategoryEntry[] = [
  {
    name: "Hosting",
    products: [
      {
        name: "Veltrane Hosting",
        iconId: "hosting",
        description: "Fast, looked-after homes for WordPress sites.",
        href: productPage("hosting"),
      },
      {
        name: "Tarnwell",
        iconId: "tarnwell",
        description: "Hosting for agencies, from the first draft to the launch.",
        href: productPage("tarnwell"),
      },
    ],
  },
  {
    name: "Platforms",
    products: [
      {
        name: "Veltrane Headless",
        iconId: "headless",
        description: "WordPress behind, a JavaScript site in front.",
        href: productPage("headless"),
      },
    ],
  },
  {
    name: "Plugins, themes and tools",
    products: [
      {
        name: "Block Garden",
        iconId: "blocks",
        description: "Blocks and patterns for pages that load at once.",
        href: productPage("block-garden"),
      },
      {
        name: "Site Mover",
        iconId: "mover",
        description: "Packs a whole site into one file, ready for Orvel.",
        href: productPage("site-mover"),
      },
      {
        name: "Quill Themes",
        iconId: "themes",
        description: "Quiet themes for people who write a lot.",
        href: productPage("quill-themes"),
      },
      {
        name: "Query Notes",
        iconId: "queries",
        description: "Finds the database queries that slow a page down.",
        href: productPage("query-notes"),
      },
    ],
  },
];

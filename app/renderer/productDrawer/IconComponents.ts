import { Blocks, Braces, Database, Feather, FolderArchive, Rocket, Server } from "lucide-react";

/** The pictures of the products, each with the product's own colour. They look the same in both themes. */
export const IconComponents = {
  hosting: { picture: Server, color: "#22557f" },
  tarnwell: { picture: Rocket, color: "#5a4a8c" },
  headless: { picture: Braces, color: "#2c6c80" },
  blocks: { picture: Blocks, color: "#a9522f" },
  mover: { picture: FolderArchive, color: "#866418" },
  themes: { picture: Feather, color: "#9a3b5b" },
  queries: { picture: Database, color: "#4b5666" },
};

export type IconId = keyof typeof IconComponents;

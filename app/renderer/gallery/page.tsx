/// <reference types="vite/types/importMeta.d.ts" />
import "../_styles/base.css";
import { createRoot } from "react-dom/client";
import { Gallery } from "./Gallery.tsx";
import type { GalleryExample } from "./GalleryExample.ts";

// `?theme=dark` shows only this theme, as a window does. `?group=buttons` loads only the controls of this folder.
const parameters = new URLSearchParams(location.search);
const onlyTheme = parameters.get("theme");
const onlyGroup = parameters.get("group");

const files = import.meta.glob<{ examples: GalleryExample[] }>("../_*/**/*.gallery.tsx");
const groups = await Promise.all(
  Object.entries(files)
    .map(([path, load]) => ({ name: path.split("/").at(-2)!.replace("_", ""), load }))
    .filter(({ name }) => !onlyGroup || name === onlyGroup)
    .map(async ({ name, load }) => ({ name, examples: (await load()).examples })),
);

// A minimal `desktopShell`, with only the functions that controls use.
Object.assign(window, {
  desktopShell: {
    copyText: (text: string) => void navigator.clipboard.writeText(text),
    showOpenDialog: async () => ({ canceled: true, filePaths: [] }),
  },
});

if (onlyTheme) document.documentElement.classList.add(`theme--${onlyTheme}`);
createRoot(document.getElementById("root")!).render(
  <Gallery groups={groups} themes={onlyTheme ? [onlyTheme] : ["light", "dark"]} />,
);

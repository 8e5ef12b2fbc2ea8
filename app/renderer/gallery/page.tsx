/// <reference types="vite/types/importMeta.d.ts" />
import "../styles/base.css";
import { createRoot } from "react-dom/client";
import { Gallery } from "./Gallery.tsx";
import type { GalleryExample } from "./GalleryExample.ts";

// `?theme=dark` draws one theme alone, as a window does; `?group=buttons` loads the controls of one folder alone.
const parameters = new URLSearchParams(location.search);
const onlyTheme = parameters.get("theme");
const onlyGroup = parameters.get("group");

const files = import.meta.glob<{ examples: GalleryExample[] }>("../_components/**/*.gallery.tsx");
const groups = await Promise.all(
  Object.entries(files)
    .map(([path, load]) => ({ name: path.split("/").at(-2)!, load }))
    .filter(({ name }) => !onlyGroup || name === onlyGroup)
    .map(async ({ name, load }) => ({ name, examples: (await load()).examples })),
);

// As much of the desktop as controls ask for.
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

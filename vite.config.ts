import react from "@vitejs/plugin-react";
import { fileURLToPath } from "node:url";
import { normalizePath, type Plugin, type Rolldown } from "vite";
import { defineConfig } from "vitest/config";

const renderer = normalizePath(fileURLToPath(new URL("app/renderer/", import.meta.url)));
const pages = `${renderer}_browserWindows/`;
const smallWindows = ["about", "dialog", "tos", "updater"];

/** The first screen consists of these rooms, and of shared ones except for what brings a lot of code with it. */
const firstScreen = /^(app|mainPage|sitesSidebar|productDrawer|_(?!graphql\/orvelClient|stores\/RootStore)\w+)\//;

const loaded = new Map<string, Set<string>>();

/** Whether a window loads the module before it shows anything. */
function isLoadedBy(window: string, module: string, context: Rolldown.ChunkingContext): boolean {
  let modules = loaded.get(window);
  if (!modules) {
    modules = new Set([`${pages}${window}.html`]);
    loaded.set(window, modules);
    // The set grows while the loop goes through it.
    for (const id of modules) for (const each of context.getModuleInfo(id)?.importedIds ?? []) modules.add(each);
  }
  return modules.has(module);
}

/** Puts what the main window begins with into two files. Dozens of small ones would hold up its first screen. */
const mainWindowFiles: Rolldown.CodeSplittingGroup[] = [
  {
    debugName: "window",
    name: (module, context) =>
      isLoadedBy("app", module, context) && smallWindows.some((window) => isLoadedBy(window, module, context))
        ? "window"
        : null,
    tags: ["$initial"],
    priority: 1,
  },
  {
    debugName: "app",
    name: (module, context) => (isLoadedBy("app", module, context) ? "app" : null),
    tags: ["$initial"],
  },
];

const keepFirstWindowSmall: Plugin = {
  name: "keep-first-window-small",
  generateBundle(_options, bundle) {
    const files = Object.values(bundle).filter((file) => file.type === "chunk");
    const first = new Set(files.filter(({ moduleIds }) => moduleIds.includes(`${pages}app.tsx`)));
    for (const { imports } of first) for (const file of files) if (imports.includes(file.fileName)) first.add(file);
    const modules = [...first].flatMap(({ moduleIds }) => moduleIds);
    for (const module of modules.filter((id) => id.startsWith(renderer))) {
      if (firstScreen.test(module.slice(renderer.length))) continue;
      const importers = this.getModuleInfo(module)?.importers.filter((id) => modules.includes(id)) ?? [];
      this.error(`The first window must not load ${module}. Use import() in ${importers.join(" or ")}.`);
    }
  },
};

// Relative addresses, since each window's pages are served below a path of its own.
export default defineConfig({
  root: pages,
  base: "./",
  plugins: [react(), keepFirstWindowSmall],
  build: {
    outDir: fileURLToPath(new URL("build/windows/", import.meta.url)),
    emptyOutDir: true,
    target: "chrome120",
    modulePreload: { polyfill: false },
    rolldownOptions: {
      input: ["app", ...smallWindows].map((page) => `${pages}${page}.html`),
      output: { codeSplitting: { groups: mainWindowFiles } },
    },
  },
});

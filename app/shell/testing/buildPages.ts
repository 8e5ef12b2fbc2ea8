/*
 * Bundles `app.html` and `dialog.html` with Vite into a new temporary folder and returns its path;
 * removing the folder is up to the caller.
 */
import react from "@vitejs/plugin-react";
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { build } from "vite";

/** Builds pages that contain little more than the layer's own code. */
export async function buildPages(): Promise<string> {
  const outDir = await mkdtemp(join(tmpdir(), "pages-"));
  const root = fileURLToPath(new URL("./pages/", import.meta.url));
  // The relative `base` lets the pages find their assets under whatever path serves them.
  await build({
    root,
    base: "./",
    configFile: false,
    logLevel: "warn",
    plugins: [react()],
    build: {
      outDir,
      emptyOutDir: true,
      minify: false,
      rolldownOptions: { input: [join(root, "app.html"), join(root, "dialog.html")] },
    },
  });
  return outDir;
}

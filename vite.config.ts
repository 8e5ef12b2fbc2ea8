import react from "@vitejs/plugin-react";
import { fileURLToPath } from "node:url";
import { defineConfig } from "vitest/config";

const pages = fileURLToPath(new URL("app/renderer/_browserWindows/", import.meta.url));

// Relative addresses, since each window's pages are served below a path of its own.
export default defineConfig({
  root: pages,
  base: "./",
  plugins: [react()],
  build: {
    outDir: fileURLToPath(new URL("build/windows/", import.meta.url)),
    emptyOutDir: true,
    target: "chrome120",
    rolldownOptions: { input: ["app", "about", "dialog", "tos", "updater"].map((page) => `${pages}${page}.html`) },
  },
});

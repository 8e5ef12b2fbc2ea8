import { join, relative, sep } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { defineConfig, type Plugin } from "vite";

const outDir = "build/main";

/**
 * Lets each module find files as if it still lay among its neighbours. The scripts that modules name, for workers and
 * add-ons, are built as well and share their code, so that nothing is there twice.
 */
const keepPlaces: Plugin = {
  name: "keep-places",
  enforce: "pre",
  transform: {
    filter: { id: /\/app\//, code: "import.meta" },
    handler(code, id) {
      // Relative, since the project may be moved.
      const place = relative(join(import.meta.dirname, outDir), id).replaceAll(sep, "/");
      const moved = code
        .replaceAll(/new URL\("([^"]+\.ts)", import\.meta\.url\)/g, (_, script: string) => {
          const path = fileURLToPath(new URL(script, pathToFileURL(id)));
          return `import.meta.ROLLUP_FILE_URL_${this.emitFile({ type: "chunk", id: path })}`;
        })
        .replaceAll("import.meta.url", `new URL("${place}", import.meta.url).href`);
      if (/import\.meta\.(dir|file)name/.test(moved)) this.error("Use import.meta.url: the build has other folders.");
      return { code: moved, map: null };
    },
  },
  resolveFileUrl: ({ relativePath }) => `new URL("./${relativePath}", import.meta.url)`,
};

/** The main process and its workers. */
export default defineConfig({
  plugins: [keepPlaces],
  build: {
    ssr: "app/main/main.ts",
    outDir,
    sourcemap: true,
    rolldownOptions: {
      output: {
        // An application that still runs loads the rest from a newer build. So names say the same in each.
        entryFileNames: "[name].js",
        chunkFileNames: "[name].js",
        minifyInternalExports: false,
      },
    },
  },
});

// Shows every control in both themes, and reloads when the code changes: `npm run gallery`.
import { installPackages, projectPath } from "./prepare.mjs";

installPackages();
const { default: react } = await import("@vitejs/plugin-react");
const { createServer } = await import("vite");

const server = await createServer({
  // Contains everything that the page shows, so that new files are noticed too.
  root: `${projectPath}app/renderer`,
  configFile: false,
  cacheDir: `${projectPath}build/gallery`,
  logLevel: "warn",
  plugins: [react()],
  optimizeDeps: { entries: ["_*/**/*.gallery.tsx", "gallery/page.tsx"] },
  server: { host: "127.0.0.1", fs: { allow: [projectPath] } },
});
await server.listen();
console.log(`The gallery of controls: ${server.resolvedUrls.local[0]}gallery/`);

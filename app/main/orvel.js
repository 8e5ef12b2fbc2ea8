// Starts the application as the set-up has built it: hundreds of single modules would hold up the first window and take more
// memory. Without a build, such as in a test of the sources alone, they run themselves.
import { existsSync } from "node:fs";

const built = new URL("../../build/main/main.js", import.meta.url);
// Errors name the sources.
process.setSourceMapsEnabled(true);
await import(existsSync(built) ? built.href : "./main.ts");

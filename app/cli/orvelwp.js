#!/usr/bin/env node
// Plain JavaScript, so that all the rest can come from the cache of compiled code: to compile it anew takes longer than
// any command.
import { enableCompileCache } from "node:module";
import { join } from "node:path";

// Everyone on this machine can read a command line, and this one may hold a password. The title takes its place.
process.title = "orvelwp";

// An application that is started from here inherits this.
process.env.NODE_COMPILE_CACHE ??= join(import.meta.dirname, "..", "..", "build", "code-cache");
enableCompileCache(process.env.NODE_COMPILE_CACHE);

const { runMain } = await import("./cli.ts");
await runMain(process.argv.slice(2));

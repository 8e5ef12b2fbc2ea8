// The relay as a program of its own.
import { readFileSync } from "node:fs";
import { parseArgs } from "node:util";
import { Relay } from "./Relay.ts";

const text = { type: "string" } as const;
const { port = "443", cert, key } = parseArgs({ options: { port: text, cert: text, key: text } }).values;
if (!cert || !key) {
  console.error("Usage: npm run relay -- --cert <file> --key <file> [--port <port>]");
  process.exit(2);
}
const relay = await Relay.start({
  certificate: readFileSync(cert, "utf8"),
  key: readFileSync(key, "utf8"),
  port: Number(port),
});
console.log(`Live Links lead through port ${relay.port}.`);
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, () => void relay[Symbol.asyncDispose]());

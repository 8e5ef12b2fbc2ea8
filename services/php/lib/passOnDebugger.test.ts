import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { findFreePorts } from "../../../test/support/findFreePorts.ts";
import { canBecomeAnother, listenAsAnother } from "../../../test/support/listenAsAnother.ts";
import { passOnDebugger } from "./passOnDebugger.ts";

let folder: string;
let port: number;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "orvel-xdebug-"));
  port = (await findFreePorts(1))[0]!;
});
afterEach(() => rmSync(folder, { recursive: true }));

/** What a page of PHP gets from the debugger. */
async function askDebugger(): Promise<string> {
  const path = join(folder, "xdebug.sock");
  passOnDebugger(path, port);
  await new Promise((resolve) => setImmediate(resolve));
  const socket = connect(path).setEncoding("utf8");
  socket.write("GET / HTTP/1.0\r\n\r\n");
  let answer = "";
  for await (const text of socket) answer += text;
  return answer;
}

test("PHP reaches the user's own debugger", async () => {
  const server = createServer((socket) => socket.once("data", () => socket.end("run"))).listen(port, "127.0.0.1");
  await once(server, "listening");
  expect(await askDebugger()).toBe("run");
  server.close();
});

test.runIf(canBecomeAnother)("PHP does not obey another person who listens in the debugger's place", async () => {
  using _other = listenAsAnother(port);
  expect(await askDebugger()).toBe("");
});

import { once } from "node:events";
import { existsSync, mkdtempSync, readdirSync, rmSync, symlinkSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { findSocketFolder } from "./findSocketFolder.ts";

let folder: string;
let deepFolder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "sock-"));
  deepFolder = join(folder, "d".repeat(90));
  vi.stubEnv("XDG_RUNTIME_DIR", folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

test("a socket deep down is reached by a short path, which stays the same", async () => {
  const short = findSocketFolder(deepFolder, 20);
  const server = createServer().listen(join(short, "mysqld.sock"));
  await once(server, "listening");
  expect(existsSync(join(deepFolder, "mysqld.sock"))).toBe(true);
  const client = connect(join(findSocketFolder(deepFolder, 20), "mysqld.sock"));
  await once(client, "connect");
  client.destroy();
  server.close();
});

test("a link that leads elsewhere is not used, and short paths need none", () => {
  const link = findSocketFolder(deepFolder, 20);
  rmSync(link);
  symlinkSync("/", link);
  const other = findSocketFolder(deepFolder, 20);
  expect(other).not.toBe(link);
  rmSync(other);
  rmSync(link);
  expect(findSocketFolder(folder, 20)).toBe(folder);
  expect(readdirSync(folder)).toEqual(["d".repeat(90)]);
});

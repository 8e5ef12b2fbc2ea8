import type * as NodeFs from "node:fs";
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { windowFileSystem } from "../../app/main/platform/addons/windowFileSystem.ts";
import { describeFailure } from "../../app/shell/main/failures.ts";
import { toError } from "../../app/shell/page/PageSocket.ts";

// The objects of the main process, with everything that goes to or comes from them as JSON.
const travel = (value: unknown) => (value === undefined ? value : (JSON.parse(JSON.stringify(value)) as unknown));
const fail = (error: unknown): never => {
  throw toError(travel(describeFailure(error)) as ReturnType<typeof describeFailure>);
};
const remote = new Proxy(windowFileSystem, {
  get: (target, name: string) => {
    const member = target[name];
    if (typeof member !== "function") return travel(member);
    return (...args: unknown[]) => {
      try {
        const result: unknown = member(...(travel(args) as unknown[]));
        return result instanceof Promise ? result.then(travel, fail) : travel(result);
      } catch (error) {
        return fail(error);
      }
    };
  },
});
vi.stubGlobal("window", { desktopShell: { remote: () => remote } });
const fs = (await import("../../app/renderer/_addons/fileSystem.ts")).fileSystem as unknown as typeof NodeFs;

const folder = mkdtempSync(join(tmpdir(), "orvel-window-files-"));
const file = join(folder, "été.txt");
afterAll(() => rmSync(folder, { recursive: true }));

test("files are read and written in windows as in Node", async () => {
  fs.writeFileSync(file, new TextEncoder().encode("Crème"));
  expect(fs.readFileSync(file).toString()).toBe("Crème");
  expect(fs.readFileSync(file).subarray(2, 4).toString("hex")).toBe("c3a8");
  expect(fs.readFileSync(file).toString("base64")).toBe("Q3LDqG1l");
  expect(await fs.promises.readFile(file, "utf8")).toBe("Crème");
  expect(await new Promise((resolve) => fs.readFile(file, (_error, content) => resolve(String(content))))).toBe(
    "Crème",
  );
});

test("add-ons learn what is in a folder, and since when", async () => {
  fs.mkdirSync(join(folder, "sub"));
  const entries = fs.readdirSync(folder, { withFileTypes: true });
  expect(entries.map((entry) => [entry.name, entry.isDirectory(), entry.isFile()])).toEqual([
    ["sub", true, false],
    ["été.txt", false, true],
  ]);
  const { mtime } = await fs.promises.stat(file);
  expect(Math.abs(Date.now() - mtime.getTime())).toBeLessThan(60_000);
});

test("failures have their codes", async () => {
  const missing = { code: "ENOENT" };
  expect(() => fs.readFileSync(join(folder, "gone"))).toThrow(expect.objectContaining(missing));
  await expect(fs.promises.readFile(join(folder, "gone"))).rejects.toMatchObject(missing);
  expect(await new Promise((resolve) => fs.stat(join(folder, "gone"), resolve))).toMatchObject(missing);
});

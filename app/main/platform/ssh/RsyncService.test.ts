import { chmodSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { errorMembers } from "../../../node/redactedLogger.ts";
import { processContext } from "../../../shared/processContext.ts";
import { isMinimumRsyncVersionRequirementMet, RsyncService } from "./RsyncService.ts";

let folder: string;
let warnings: string[];
let rsync: RsyncService;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-rsync-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  vi.stubEnv("PATH", `${folder}:/bin:/usr/bin`);
  warnings = [];
  const logger = { debug() {}, silly() {}, warn: (text: string) => void warnings.push(text) };
  rsync = new RsyncService({ orvelLogger: { child: () => logger } } as never);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** Takes the place of the system's program. */
function installRsync(script: string): void {
  writeFileSync(join(folder, "rsync"), `#!/bin/sh\n${script}`);
  chmodSync(join(folder, "rsync"), 0o755);
}

test("the output is whole, also where a letter comes in two pieces", async () => {
  const heard = join(folder, "heard");
  const wait = `until [ -e "${heard}" ]; do sleep 0.01; done`;
  installRsync(String.raw`printf 'Changed:caf\303'; ${wait}; printf '\251\n'; printf "$1"; exit 24`);
  const pieces: string[] = [];
  const progress = (text: string) => {
    pieces.push(text);
    writeFileSync(heard, "");
  };
  const output = await rsync.run({ args: ["last"], progress });
  expect(output).toBe("Changed:café\nlast");
  expect(pieces.join("")).toBe(output);
  expect(pieces.length).toBeGreaterThan(1);
});

test.each([
  ["exit 23", 23],
  ["kill -9 $$", null],
])("a run fails that ends with %s", async (script, code) => {
  installRsync(`echo Changed; printf 'file has vanished: "a"\\nNo space left\\n' >&2; ${script}`);
  const failure = await rsync.run({ args: [] }).catch((error: unknown) => error);
  expect(failure).toMatchObject({ message: `rsync process existed with code ${code}`, code, output: "Changed\n" });
  // The log gets these members, and the names of fifty thousand files would push everything else out of it.
  expect(JSON.stringify(errorMembers(failure as Error))).not.toMatch(/Changed|No space/);
  expect(warnings).toEqual(["No space left\n"]);
});

test.each([
  ["rsync  version 3.1.2  protocol version 31", false],
  ["rsync  version 3.1.3  protocol version 31", true],
  ["rsync  version v3.2.7  protocol version 31", true],
  ["openrsync: protocol version 29", true],
])("whether chosen files can be transferred with %s: %s", async (text, isEnough) => {
  installRsync(`echo "${text}"`);
  expect(await isMinimumRsyncVersionRequirementMet()).toBe(isEnough);
});

test("without the program, both say so", async () => {
  vi.stubEnv("PATH", folder);
  await expect(isMinimumRsyncVersionRequirementMet()).rejects.toThrow("ENOENT");
  await expect(rsync.run({ args: [] })).rejects.toThrow("ENOENT");
});

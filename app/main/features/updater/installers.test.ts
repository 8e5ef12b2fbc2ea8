import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createInstaller, type UpdateInstaller } from "./installers.ts";

let folder: string;
let bundle: string;
let download: string;
let installer: UpdateInstaller;
const relaunch = vi.fn<() => void>();

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-installer-"));
  bundle = join(folder, "Applications", "Orvel.app");
  download = join(folder, "orvel.zip");
  for (const path of [join(folder, "bin"), join(bundle, "Contents")]) mkdirSync(path, { recursive: true });
  writeFileSync(join(bundle, "version"), "old");
  vi.stubEnv("PATH", join(folder, "bin") + delimiter + process.env.PATH);
  // With `-x`, it unpacks an archive; otherwise, it copies a folder.
  addProgram(
    "ditto",
    `[ "$1" = -x ] || exec cp -r "$1" "$2"\nmkdir -p "$4/Orvel.app" && printf new >"$4/Orvel.app/version"`,
  );
  addProgram("xattr", "exit 1");
  installer = createInstaller("darwin", { appPath: join(bundle, "Contents", "app"), executablePath: "", relaunch });
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

function addProgram(name: string, script: string): void {
  writeFileSync(join(folder, "bin", name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

function signBy(signer: string): void {
  const requirement = `identifier "orvel" and certificate leaf[subject.OU] = maker`;
  addProgram(
    "codesign",
    `[ "$1" = --display ] && { echo 'designated => ${requirement}'; exit; }\n` +
      `[ "$4" = '-R=${requirement.replace("maker", signer)}' ] && [ -d "$5" ]`,
  );
}

test("on macOS, an update by the same maker takes the application's place when that has ended", async () => {
  signBy("maker");
  await installer.prepare(download);
  await installer.install(download);
  expect(readFileSync(join(bundle, "version"), "utf8")).toBe("old");
  const exchange = process.listeners("exit").at(-1)!;
  process.off("exit", exchange);
  exchange(0);
  expect(readFileSync(join(bundle, "version"), "utf8")).toBe("new");
  expect(existsSync(`${bundle}.old`)).toBe(false);
  expect(relaunch).toHaveBeenCalled();
});

test("on macOS, an update by somebody else is refused", async () => {
  signBy("stranger");
  await expect(installer.prepare(download)).rejects.toThrow("isn’t signed by the maker");
});

import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { installPrograms } from "./installPrograms.mjs";
import { projectPath } from "./servicePackages.mjs";

/** What the developer's own starts have found out. */
const notes = ["refused-programs", "wanted-programs.json"].map((name) => join(projectPath, "build", name));
let keptNotes: (string | undefined)[];
let folder: string;

const addProgram = (name: string, script: string) =>
  writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });

/**
 * A system that has no package of Chromium, or of rclone as some, nor `patchelf` together with `xdg-utils`, and at first none of the
 * other programs.
 */
beforeEach(() => {
  keptNotes = notes.map((path) => (existsSync(path) ? readFileSync(path, "utf8") : undefined));
  for (const path of notes) rmSync(path, { force: true });
  folder = mkdtempSync(join(tmpdir(), "orvel-programs-"));
  vi.stubEnv("PATH", folder);
  vi.stubEnv("ORVEL_BROWSER", "");
  for (const name of ["env", "true"]) symlinkSync(`/usr/bin/${name}`, join(folder, name));
  addProgram("sudo", 'exec "$@"');
  const installAll = `for name in certutil xdg-open ps patchelf pkexec setcap ssh rsync; do /bin/ln -s /bin/true '${folder}'/$name; done`;
  addProgram(
    "apt-get",
    `case "$*" in
    *--simulate*chromium* | *--simulate*rclone* | *--simulate*xdg-utils*patchelf*) exit 100 ;;
    *--simulate*) echo "Inst them" ;;
    *install*) echo "$@" >>'${folder}/log'; ${installAll} ;;
    esac`,
  );
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
  for (const [index, path] of notes.entries()) {
    rmSync(path, { force: true });
    if (keptNotes[index] !== undefined) writeFileSync(path, keptNotes[index]);
  }
});

test.runIf(existsSync("/etc/debian_version"))("a program that can't be had keeps no other away, and is told of", () => {
  const told = vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(console, "log").mockReturnValue();
  for (const _ of ["first start", "next start"]) {
    told.mockClear();
    installPrograms({ forTests: false });
    expect(told).toHaveBeenCalledWith(expect.stringMatching(/^Without chromium, Orvel has no window of its own\./));
  }
  expect(readFileSync(join(folder, "log"), "utf8")).toMatch(/^(?!.*(chromium|patchelf)).* libnss3-tools .* rsync.*\n$/);
});

test.runIf(existsSync("/etc/debian_version"))(
  "nobody is asked again for the programs that they may not install",
  () => {
    vi.spyOn(console, "error").mockReturnValue();
    vi.spyOn(console, "log").mockReturnValue();
    vi.spyOn(process, "getuid").mockReturnValue(1000);
    vi.spyOn(process, "stdin", "get").mockReturnValue({ isTTY: true } as typeof process.stdin);
    // Whatever fails here is reported to the administrator.
    addProgram("sudo", `echo asked >>'${folder}/log'; exit 1`);
    for (const forTests of [false, false, true, false, true]) installPrograms({ forTests });
    // The tests need more.
    expect(readFileSync(join(folder, "log"), "utf8")).toBe("asked\nasked\n");
  },
);

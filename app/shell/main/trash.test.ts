import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { moveToTrash } from "./trash.ts";

test.runIf(process.platform === "linux")(
  "things go to the trash under names of their own, and can come back",
  async () => {
    const folder = createTemporaryFolder();
    vi.stubEnv("XDG_DATA_HOME", join(folder, "data"));
    const trash = join(folder, "data/Trash");
    const path = join(folder, "100 % Käse#1");
    // This older file has no info file, but it must not be replaced either.
    mkdirSync(join(trash, "files"), { recursive: true });
    writeFileSync(join(trash, "files/100 % Käse#1"), "older");

    for (const content of ["first", "second"]) {
      mkdirSync(path);
      writeFileSync(join(path, "file"), content);
      await moveToTrash(path);
      expect(existsSync(path)).toBe(false);
    }
    const names = ["100 % Käse#1", "100 % Käse#1.2", "100 % Käse#1.3"];
    expect(readdirSync(join(trash, "files")).toSorted()).toEqual(names);
    expect(readFileSync(join(trash, "files", "100 % Käse#1.3", "file"), "utf8")).toBe("second");
    const info = readFileSync(join(trash, "info", "100 % Käse#1.3.trashinfo"), "utf8");
    expect(info).toMatch(/^\[Trash Info\]\nPath=(.*)\nDeletionDate=\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\n$/);
    expect(decodeURIComponent(/Path=(.*)/.exec(info)?.[1] ?? "")).toBe(path);

    await expect(moveToTrash(join(folder, "absent"))).rejects.toThrow("ENOENT");
  },
);

const otherVolume = "/dev/shm";
const hasOtherVolume = existsSync(otherVolume) && statSync(otherVolume).dev !== statSync("/tmp").dev;

test.runIf(hasOtherVolume)("what lies on another volume stays on it", async () => {
  vi.stubEnv("XDG_DATA_HOME", createTemporaryFolder());
  const name = `trash-test-${process.pid}`;
  writeFileSync(join(otherVolume, name), "");
  await moveToTrash(join(otherVolume, name));
  const trash = join(otherVolume, `.Trash-${process.getuid?.()}`);
  onTestFinished(() => {
    for (const left of [join("files", name), join("info", `${name}.trashinfo`)]) rmSync(join(trash, left));
  });
  const info = join(trash, "info", `${name}.trashinfo`);
  expect(readFileSync(info, "utf8")).toContain(`Path=${name}\n`);
  expect(existsSync(join(trash, "files", name))).toBe(true);
});

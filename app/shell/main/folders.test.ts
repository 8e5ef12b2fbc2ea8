import { mkdirSync, symlinkSync, writeFileSync } from "node:fs";
import { homedir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { createFolder, listFolder } from "./folders.ts";

test("a folder is listed as a person expects it", async () => {
  const folder = createTemporaryFolder();
  for (const name of ["site 10.zip", "Site 2.zip", ".hidden"]) writeFileSync(join(folder, name), "12345");
  mkdirSync(join(folder, "zebra"));
  symlinkSync(join(folder, "zebra"), join(folder, "link"));
  symlinkSync(join(folder, "nowhere"), join(folder, "broken"));

  const { entries, parent, path } = await listFolder(`${folder}/zebra/..`);
  expect({ path, parent }).toEqual({ path: folder, parent: join(folder, "..") });
  expect(entries.map(({ name, isFolder }) => [name, isFolder])).toEqual([
    ["link", true],
    ["zebra", true],
    ["Site 2.zip", false],
    ["site 10.zip", false],
  ]);
  expect((await listFolder(folder, true)).entries.map(({ name }) => name)).toContain(".hidden");
  for (const home of ["", "~"]) expect((await listFolder(home)).path).toBe(homedir());
  await expect(listFolder(join(folder, "site 10.zip"))).rejects.toThrow("“site 10.zip” is not a folder.");
  await expect(listFolder(join(folder, "nowhere"))).rejects.toThrow("“nowhere” doesn’t exist.");
});

test("a new folder stands in its parent and nowhere else", async () => {
  const folder = createTemporaryFolder();
  expect(await createFolder(folder, "New one")).toBe(join(folder, "New one"));
  await expect(createFolder(folder, "New one")).rejects.toThrow("“New one” exists already.");
  for (const name of ["", ".", "..", "../outside", "a/b"]) {
    await expect(createFolder(folder, name)).rejects.toThrow("can’t have this name");
  }
});

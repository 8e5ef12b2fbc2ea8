import { expect, test } from "vitest";
import { findTransferredFile, parseItemizedRsyncOutput } from "./rsyncOutput.ts";

const line = (type: string, path: string) =>
  `{"type": "${type}","path": "${path}","size": 7,"mtime": "2026/01/05-08:00:00"}`;

test.each([
  [">f+++++++++", "a.php", { instruction: "download", type: "-", path: "./a.php" }],
  ["<f+++++++++", 'a "b".php', { instruction: "upload", type: "-", path: './a "b".php' }],
  [">f.st......", String.raw`caf\#303\#251\#012`, { instruction: "modify", type: "-", path: "./café\n" }],
  // In Latin-1, as old archives have it. It has to find its file again.
  [">f+++++++++", String.raw`caf\#351`, { path: String.raw`./caf\#351` }],
  [">f+++++++++", String.raw`a\#134#351`, { path: String.raw`./a\#134#351` }],
  [".d..t......", "a/", undefined],
  ["cd+++++++++", "a/", { instruction: "create", type: "d", path: "./a" }],
  ["cL+++++++++", "a", { instruction: "create", type: "-" }],
  ["*deleting  ", "old/", { instruction: "delete", type: "d" }],
])("what a transfer would do: %s %s", (type, path, expected) => {
  const changes = parseItemizedRsyncOutput(["sending incremental file list", line(type, path), ""]);
  expect(changes).toMatchObject(
    expected ? [{ size: 7, mtime: new Date(2026, 0, 5, 8).getTime() / 1000, ...expected }] : [],
  );
});

test.each([
  ["Changed:a\nChanged:wp-content/index.php\r\nChan", { name: "wp-content/index.php" }],
  ["sent 7 bytes\n", { name: undefined }],
  ["Changed:half", undefined],
])("the file that a transfer has come to in %j", (text, expected) => {
  expect(findTransferredFile(text)).toEqual(expected);
});

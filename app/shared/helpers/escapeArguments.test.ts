import { execFileSync } from "node:child_process";
import { describe, expect, test } from "vitest";
import { cmdEscape, shellEscape } from "./escapeArguments.ts";

test.each([
  ["/usr/bin/mysql", "/usr/bin/mysql"],
  ["", "''"],
  ["my site", '"my site"'],
  ["it's", '"it\'s"'],
  ["a&b", '"a&b"'],
  ["#1", '"#1"'],
  ["$HOME", "'$HOME'"],
  ["don't $x", "'don'\\''t $x'"],
  ["a''b$", "'a'\\'\\''b$'"],
  ["x'''y$", "'x'\"'''\"'y$'"],
  ["José", "'José'"],
  [["ls", "my file"], "'ls \"my file\"'"],
  [["a", "b"], '"a b"'],
])("%j is %s in a shell", (argument, expected) => {
  expect(shellEscape(argument)).toBe(expected);
});

describe.skipIf(process.platform === "win32")("a shell", () => {
  const hostile = [
    "",
    "#not a comment",
    "/???/[a-z]*",
    "~",
    "a=b",
    "{a,b}",
    "!!",
    "-n",
    "$(id) `id` $HOME ${HOME}",
    "two\nlines\t\\n\\",
    `'"'''"'"`,
    "; exit 3 && (true) | cat > /dev/null",
    "José 🎈",
  ];
  const run = (line: string) => execFileSync("/bin/sh", ["-c", line], { encoding: "utf8", cwd: "/" });

  test("gives a program exactly the arguments that were escaped", () => {
    const words = ["printf", "%s\\0", ...hostile].map((word) => shellEscape(word));
    expect(run(words.join(" ")).split("\0")).toEqual([...hostile, ""]);
  });

  test("hands a list on to a further shell", () => {
    const line = ["sh", "-c", ["printf", "%s\\0", ...hostile]].map((word) => shellEscape(word)).join(" ");
    expect(run(line).split("\0")).toEqual([...hostile, ""]);
  });
});

test.each([
  ["C:\\Users\\me", '"C:\\Users\\me"'],
  ['say "hi"', '"say \\"hi\\""'],
  ["-v", '"-v"'],
  ["", '""'],
  ["--path=C:\\x y & calc", '"--path=C:\\x y & calc"'],
  ["C:\\x y\\", '"C:\\x y\\\\"'],
  ['a\\"b', '"a\\\\\\"b"'],
  // For the interpreter, the quote in the argument ends the quoted section.
  ['" & calc', '"\\" ^& calc"'],
  ["100%PATH%", '"100"^%"PATH"^%""'],
])("%j is %s in the Windows command interpreter", (argument, expected) => {
  expect(cmdEscape(argument)).toBe(expected);
});

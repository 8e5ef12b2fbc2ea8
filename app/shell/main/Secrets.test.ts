import { existsSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";
import { Secrets } from "./Secrets.ts";

let folder: string;
let create: () => Secrets;
beforeEach(() => {
  folder = createTemporaryFolder();
  vi.stubEnv("PATH", folder);
  create = () => new Secrets("Test", join(folder, "key"));
});

test("what is encrypted can be read after a restart, and by nobody without the key", () => {
  const encrypted = create().encrypt("päss");
  expect(encrypted.includes("päss")).toBe(false);
  expect(create().decrypt(encrypted)).toBe("päss");
  expect(statSync(join(folder, "key")).mode & 0o777).toBe(0o600);

  const changed = Buffer.from(encrypted);
  changed[changed.length - 1]! ^= 1;
  const cases: [Buffer, RegExp][] = [
    [changed, /authenticate/],
    [encrypted.subarray(0, 20), /tag/],
    [Buffer.alloc(0), /key of this text is missing/],
    [Buffer.from("foreign"), /key of this text is missing/],
  ];
  for (const [data, problem] of cases) expect(() => create().decrypt(data)).toThrow(problem);

  writeFileSync(join(folder, "key"), "damaged");
  expect(() => create().decrypt(encrypted)).toThrow(/authenticate/);
  expect(create().isAvailable()).toBe(true);
});

/** Stands in for the program that talks to the desktop's secret store. It keeps one secret in a file. */
const storeProgram = (file: string) => `#!/bin/sh
case $1 in
  store) /bin/cat > ${file} ;;
  lookup) [ -e ${file}.locked ] && exit 1; /bin/cat ${file} 2>/dev/null || exit 1 ;;
  search) [ ! -e ${file} ] || echo found ;;
esac
`;

test.runIf(process.platform === "linux")("the system's store keeps the key, and a locked one is not replaced", () => {
  const store = join(folder, "store");
  writeFileSync(join(folder, "secret-tool"), storeProgram(store), { mode: 0o755 });
  const encrypted = create().encrypt("text");
  expect(existsSync(join(folder, "key"))).toBe(false);
  expect(create().decrypt(encrypted)).toBe("text");

  writeFileSync(`${store}.locked`, "");
  const locked = create();
  expect(() => locked.decrypt(encrypted)).toThrow("The key of this text is missing.");
  // Until the store is unlocked, the key file is used. Later, texts of both keys can be read.
  const other = locked.encrypt("other");
  vi.stubEnv("PATH", folder);
  writeFileSync(join(folder, "secret-tool"), storeProgram(store).replaceAll(".locked", ".open"), { mode: 0o755 });
  expect([encrypted, other].map((data) => create().decrypt(data))).toEqual(["text", "other"]);
});

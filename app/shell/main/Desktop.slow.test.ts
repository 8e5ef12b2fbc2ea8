import { execFile } from "node:child_process";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { promisify } from "node:util";
import { beforeEach, describe, expect, test } from "vitest";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";
import { createTemporaryFolder } from "../testing/temporaryFolder.ts";

const withKey = "http://localhost:1/?username=root&key=secret#top";

describe.runIf(process.platform === "linux")("an address for the browser", () => {
  let application: TestApplication;
  let folder: string;

  beforeEach(async () => {
    folder = createTemporaryFolder();
    application = await startApplication({ env: { PATH: `${folder}:${process.env.PATH}` } });
  });

  /** Returns the arguments of `xdg-open`, which every user of this machine could read. */
  async function open(address: string, exitCode = 0): Promise<string> {
    const script = `#!/bin/sh\nprintf %s "$*" > '${folder}/words'\nexit ${exitCode}\n`;
    writeFileSync(join(folder, "xdg-open"), script, { mode: 0o755 });
    await application.run((shell, _kept, url) => shell.desktop.openExternal(url), address);
    return readFileSync(join(folder, "words"), "utf8");
  }

  test("shows no key on a command line, and leads there nonetheless", async () => {
    expect(await open("http://shop.local/wp-admin/")).toBe("http://shop.local/wp-admin/");
    const shown = await open(withKey);
    expect(shown).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/\w+$/);
    const answer = await fetch(shown, { redirect: "manual" });
    expect([answer.status, answer.headers.get("location")]).toEqual([303, withKey]);
    // Any page in the browser can try all ports, so the port alone must not be enough.
    expect((await fetch(new URL("/", shown), { redirect: "manual" })).status).toBe(403);
  });

  test.runIf(process.getuid?.() === 0)("leads no other user to its key", async () => {
    const { port, pathname } = new URL(await open(withKey));
    const script = `exec 3<>/dev/tcp/127.0.0.1/${port}; printf 'GET ${pathname} HTTP/1.0\r\n\r\n' >&3; cat <&3`;
    const { stdout } = await promisify(execFile)("/bin/bash", ["-c", script], { uid: 65_534, gid: 65_534, cwd: "/" });
    expect(stdout).toMatch(/^HTTP\/1.1 403/);
    expect(stdout).not.toContain("secret");
  });

  test("tells its caller when no browser opens", async () => {
    await expect(open(withKey, 3)).rejects.toThrow("xdg-open ended with code 3.");
  });
});

import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { Env } from "../../platform/env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { SSHKeyService } from "./SSHKeyService.ts";

let userDataPath: string;
let sshKey: SSHKeyService;
const runKeygen = (...args: string[]) => execFileSync("ssh-keygen", args, { encoding: "utf8" }).trim();

beforeEach(() => {
  userDataPath = mkdtempSync(join(tmpdir(), "orvel-key-"));
  const appPath = fileURLToPath(new URL("../../..", import.meta.url));
  processContext.shellPaths = { appPath, resourcesPath: "/none", userDataPath };
  sshKey = createServiceContainer({ desktopShell: {} as DesktopShell, env: {} as Env }).get("sshKey");
});
afterEach(() => rmSync(userDataPath, { recursive: true }));

test("SSH takes the key, and knows it by the same fingerprint", async () => {
  const { privateKeyPath, publicKeyPath } = SSHKeyService;
  expect(await sshKey.getSSHKeyFingerprint()).toBeNull();
  // Two pushes may want a key at the same time.
  await Promise.all(["Orvel on ann", "Orvel on bea"].map((comment) => sshKey.generateSSHKey(comment)));
  expect(await sshKey.getSSHPublicKey()).toMatch(/^ssh-rsa \S+ Orvel on bea$/);
  expect(statSync(privateKeyPath).mode & 0o777).toBe(0o600);
  expect(readFileSync(privateKeyPath, "utf8")).toContain("BEGIN RSA PRIVATE KEY");
  const [type, key] = readFileSync(publicKeyPath, "utf8").split(" ");
  expect(runKeygen("-y", "-f", privateKeyPath)).toBe(`${type} ${key}`);
  expect(runKeygen("-l", "-E", "md5", "-f", publicKeyPath)).toContain(
    `2048 MD5:${await sshKey.getSSHKeyFingerprint()} `,
  );

  await sshKey.removeSSHKey();
  expect(readdirSync(userDataPath)).not.toContain("ssh");
  await sshKey.removeSSHKey();
});

test("an empty file is no key, and one with something else is a failure", async () => {
  mkdirSync(SSHKeyService.sshKeyDirectory);
  writeFileSync(SSHKeyService.publicKeyPath, "");
  expect(await sshKey.getSSHKeyFingerprint()).toBeNull();
  writeFileSync(SSHKeyService.publicKeyPath, "ssh-rsa bm90aGluZw== Orvel");
  await expect(sshKey.getSSHKeyFingerprint()).rejects.toThrow("not valid");
});

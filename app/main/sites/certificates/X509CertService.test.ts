import { once } from "node:events";
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { connect, createServer } from "node:tls";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { Env } from "../../platform/env.ts";
import type { Services } from "../../start/Services.ts";
import { RouterPaths } from "../router/RouterPaths.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { X509CertService } from "./X509CertService.ts";

let folder: string;
const site = new Site({ id: "blog", domain: "www.blog.local", services: {} });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-certificates-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  processContext.homePath = folder;
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const certificatePath = () => X509CertService.getSiteCertPath(site);
const keyPath = () => certificatePath().replace(".crt", ".key");

test("a client that trusts the certificate accepts the domain and those below it, and no other", async () => {
  X509CertService.generateSiteCert(site);
  expect(statSync(keyPath()).mode & 0o777).toBe(0o600);
  const cert = readFileSync(certificatePath());
  const server = createServer({ cert, key: readFileSync(keyPath()) }).listen(0, "127.0.0.1");
  await once(server, "listening");
  const ask = async (servername: string) => {
    const { port } = server.address() as AddressInfo;
    const socket = connect({ host: "127.0.0.1", port, servername, ca: cert, rejectUnauthorized: false });
    await once(socket, "secureConnect");
    socket.destroy();
    return socket.authorized;
  };
  const answers = [await ask("www.blog.local"), await ask("shop.www.blog.local"), await ask("shop.local")];
  server.close();
  expect(answers).toEqual([true, true, false]);
});

test("a pair that a server can use stays, and any other is replaced", () => {
  X509CertService.generateSiteCert(site);
  const read = () => [readFileSync(certificatePath(), "utf8"), readFileSync(keyPath(), "utf8")];
  const first = read();
  X509CertService.generateSiteCert(site);
  expect(read()).toEqual(first);

  const damages = [
    () => rmSync(keyPath()),
    () => rmSync(certificatePath()),
    () => truncateSync(certificatePath(), 100),
    () => writeFileSync(keyPath(), first[1]!),
    () => vi.setSystemTime(Date.now() + 900 * 24 * 60 * 60 * 1000),
  ];
  for (const damage of damages) {
    const [previous] = read();
    damage();
    const { fingerprint256 } = X509CertService.generateSiteCert(site);
    expect(read()[0]).not.toBe(previous);
    expect(X509CertService.generateSiteCert(site).fingerprint256).toBe(fingerprint256);
  }
  vi.useRealTimers();
});

test("no domain leads out of the folder", () => {
  writeFileSync(join(folder, "other.key"), "");
  const domain = "../../../../other";
  expect(() => X509CertService.generateSiteCert({ domain })).toThrow("can't be the domain");
  X509CertService.removeSiteCert(domain);
  expect(readdirSync(folder)).toContain("other.key");

  X509CertService.generateSiteCert(site);
  X509CertService.removeSiteCert(site.domain);
  expect(readdirSync(RouterPaths.certPaths)).toEqual([]);
});

test.runIf(process.platform === "linux")("a certificate is trusted by the system and by each browser", async () => {
  // Nothing of the machine's own may be changed, nor may anyone be asked for a password.
  const programs = join(folder, "bin");
  const stores = [{ folder: join(folder, "anchors"), update: "update-ca-certificates" }];
  const profiles = [".pki/nssdb", ".mozilla/firefox/it's mine"].map((name) => join(folder, name));
  for (const path of [programs, stores[0]!.folder, ...profiles]) mkdirSync(path, { recursive: true });
  for (const profile of profiles) writeFileSync(join(profile, "cert9.db"), "");
  const install = (name: string, script: string) =>
    writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  install("pkexec", 'exec "$@"');
  install("update-ca-certificates", `echo updated >>"${folder}/log"`);
  install("certutil", `echo "$2" >>"${folder}/log"`);
  vi.stubEnv("PATH", programs + delimiter + process.env.PATH);
  vi.stubEnv("XDG_DATA_HOME", "");

  class Notification {
    show() {}
  }
  const { services } = createServiceContainer({
    desktopShell: { Notification } as unknown as DesktopShell,
    env: {} as Env,
  });
  const events = vi.fn<(...args: unknown[]) => void>();
  const service = new X509CertService(Object.create(services, { sendIPCEvent: { value: events } }) as Services, stores);
  expect(await service.certificateTrustStatus(site)).toBe(false);
  await service.trustCert(site);
  expect(events.mock.lastCall).toEqual(["siteCertTrusted", site, true]);
  expect(await service.certificateTrustStatus(site)).toBe(true);
  const readLog = () => readFileSync(join(folder, "log"), "utf8").trim().split("\n").toSorted();
  await expect.poll(readLog).toEqual([...profiles.map((profile) => `sql:${profile}`), "updated"].toSorted());

  X509CertService.generateSiteCert(site, true);
  expect(await service.certificateTrustStatus(site)).toBe(false);
  install("update-ca-certificates", "exit 1");
  await service.trustCert(site);
  expect(events.mock.lastCall).toMatchObject(["showSiteBanner", { siteID: "blog", id: "site-trust-error" }]);
  // The next try takes the message of the last one away.
  await service.trustCert(site);
  expect(events.mock.calls.at(-2)).toEqual(["clearSiteBanner", { siteID: "blog", id: "site-trust-error" }]);
  expect(await service.certificateTrustStatus(site)).toBe(false);
});

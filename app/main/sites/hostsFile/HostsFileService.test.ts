import {
  chmodSync,
  lstatSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { EOL, tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import type { Env } from "../../platform/env.ts";
import { createServiceContainer } from "../../start/createServiceContainer.ts";
import { closeDomainPrompts } from "./domainPrompts.ts";
import { HostsFileService } from "./HostsFileService.ts";

let folder: string;
let hostsFilePath: string;
const events = vi.fn<(channel: string) => void>();
const notified = vi.fn<(options: unknown) => void>();
const showErrorBox = vi.fn<(title: string, content: string) => void>();

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-hosts-"));
  hostsFilePath = join(folder, "hosts");
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  answerPrompt('exec "$@"');
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
  vi.stubEnv("TMPDIR", folder);
  // Root would not be asked.
  vi.spyOn(process, "getuid").mockReturnValue(1000);
  vi.clearAllMocks();
  HostsFileService.askAgain();
  connectBroadcast({ toWindow: () => {}, toMainProcess: (channel) => events(channel) });
  class Notification {
    constructor(options: unknown) {
      notified(options);
    }
    show() {}
  }
  createServiceContainer({
    desktopShell: { Notification, dialogs: { showErrorBox } } as unknown as DesktopShell,
    env: { hostsFilePath, shellExecutablePath: process.execPath, productName: "Orvel" } as Env,
  });
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

/** What happens in place of the system's password prompt. */
function answerPrompt(script: string): void {
  writeFileSync(join(folder, "pkexec"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

const toSites = (...domains: string[]) =>
  Object.fromEntries(domains.map((domain, id) => [id, { id: `${id}`, domain } as SiteJSON]));

function block(...domains: string[]): string {
  const lines = domains.flatMap((domain) => [`::1 ${domain} #Orvel Site`, `127.0.0.1 ${domain} #Orvel Site`]);
  return ["## Orvel - Start ##", ...lines, "## Orvel - End ##", ""].join(EOL);
}

/** What becomes of the file. */
async function update(text: string | Buffer, sites: Record<string, SiteJSON>): Promise<string> {
  writeFileSync(hostsFilePath, text);
  if (HostsFileService.shouldUpdateHosts(sites)) await HostsFileService.updateHosts(sites);
  return readFileSync(hostsFilePath, "latin1");
}

test("each site is opened with and without www, and networks under all their addresses", () => {
  const sites = toSites("a.local", "www.b.local", "a.local", "no;name", "line\nbreak");
  sites[9] = { id: "9" } as SiteJSON;
  sites[0]!.multiSiteDomains = ["http://shop.a.local/", "http://a.local/blog/", "nonsense"];
  const domains = ["a.local", "www.a.local", "shop.a.local", "b.local", "www.b.local"];
  expect(HostsFileService.getDomainsArray(sites)).toEqual(domains);
});

const own = "127.0.0.1 localhost";
test.each([
  ["an untouched file", `${own}\n`, `${own}${EOL}${EOL}${block("a.local", "www.a.local")}`],
  [
    "every byte of the user",
    `\t${own}\r\n# Caf\xe9 \n\n  \n::1 mine \t\n\n`,
    `\t${own}\r\n# Caf\xe9 \n\n  \n::1 mine \t${EOL}${EOL}${block("a.local", "www.a.local")}`,
  ],
  [
    "lines between and behind blocks",
    `${block("old.local")}::1 between\n## Orvel - Start ##\n::1 half\n${block("b.local").trim()}::1 behind`,
    `${EOL}::1 between\n${EOL}::1 half\n::1 behind${EOL}${EOL}${block("a.local", "www.a.local")}`,
  ],
  [
    "blocks and lines of earlier editions",
    `${own}\n::1 x.local #QM Site\n## Quillmark Start ##\n::1 y.local\n## Quillmark End ##\n## Orvel by Tarnwell - Start ##\n## Orvel by Tarnwell - End ##\n::1 mine`,
    `${own}\n\n\n\n::1 mine${EOL}${EOL}${block("a.local", "www.a.local")}`,
  ],
])("%s", async (_name, before, after) => {
  const first = await update(Buffer.from(before, "latin1"), toSites("a.local"));
  expect(first).toBe(after);
  expect(events.mock.calls).toEqual([["checkHostsEntry"]]);
  // The same again asks nobody.
  expect(await update(Buffer.from(first.replaceAll(EOL, "\r\n"), "latin1"), toSites("a.local"))).toContain("\r\n");
  expect(notified).toHaveBeenCalledOnce();
});

test("without sites the block goes, and nobody is asked when there is none", async () => {
  expect(await update(`${own}\n\n${block("a.local")}`, {})).toBe(own + EOL);
  expect(notified).toHaveBeenCalledOnce();
  expect(await update(`${own}\n`, {})).toBe(`${own}\n`);
  expect(notified).toHaveBeenCalledOnce();
});

test("requests that come close together are one, and it goes by the last", async () => {
  writeFileSync(hostsFilePath, "");
  await Promise.all([
    HostsFileService.maybeUpdate(toSites("a.local")),
    HostsFileService.maybeUpdate(toSites("b.local")),
  ]);
  expect(readFileSync(hostsFilePath, "utf8")).toBe(`${EOL}${EOL}${block("b.local", "www.b.local")}`);
  expect(notified).toHaveBeenCalledOnce();
});

test("whoever looks at the file can wait for the updates that were asked for", async () => {
  writeFileSync(hostsFilePath, "");
  void HostsFileService.maybeUpdate(toSites("a.local"));
  await HostsFileService.settled();
  expect(readFileSync(hostsFilePath, "utf8")).toContain("a.local");
});

test("nobody who looks at the file waits for a prompt that stays open", async () => {
  writeFileSync(hostsFilePath, "");
  answerPrompt('exec tail -f "$0"');
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  try {
    const update = HostsFileService.maybeUpdate(toSites("a.local"));
    const look = HostsFileService.settled();
    await vi.advanceTimersByTimeAsync(750);
    await expect.poll(() => notified).toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(5000);
    await expect(look).resolves.toBeUndefined();
    closeDomainPrompts();
    await update;
  } finally {
    closeDomainPrompts();
    vi.useRealTimers();
  }
});

test("a prompt that is closed with the domains is no refusal, even if they come back at once", async () => {
  writeFileSync(hostsFilePath, "");
  answerPrompt('exec tail -f "$0"');
  const update = HostsFileService.maybeUpdate(toSites("a.local"));
  await expect.poll(() => notified).toHaveBeenCalled();
  globalThis.localhostRouting = true;
  closeDomainPrompts();
  await setImmediate();
  globalThis.localhostRouting = false;
  await update;
  expect(showErrorBox).not.toHaveBeenCalled();
});

test("whoever has refused is not asked again until they want it", async () => {
  writeFileSync(hostsFilePath, "");
  answerPrompt("exit 126");
  await HostsFileService.maybeUpdate(toSites("a.local"));
  answerPrompt('exec "$@"');
  await HostsFileService.maybeUpdate(toSites("a.local", "b.local"));
  expect([notified.mock.calls.length, readFileSync(hostsFilePath, "utf8")]).toEqual([1, ""]);
  HostsFileService.askAgain();
  await HostsFileService.maybeUpdate(toSites("a.local"));
  expect(readFileSync(hostsFilePath, "utf8")).toContain("a.local");
});

test.each([
  [100, "EPERM"],
  [101, "EBUSY"],
  [1, "ran into a problem"],
  [126, "Without an administrator's permission"],
])("a failure with code %d is explained and ends the wait", async (code, text) => {
  writeFileSync(hostsFilePath, own);
  answerPrompt(`exit ${code}`);
  expect(await HostsFileService.updateHosts(toSites("a.local"))).toMatchObject({ exitCode: code });
  expect(showErrorBox).toHaveBeenCalledWith("Uh-oh! Could not update hosts file", expect.stringContaining(text));
  expect(events).toHaveBeenCalledWith("checkHostsEntry");
});

test.skipIf(process.platform === "win32")("a linked file stays where it is and as readable as it was", async () => {
  const realPath = join(folder, "real");
  writeFileSync(realPath, "");
  chmodSync(realPath, 0o664);
  symlinkSync(realPath, hostsFilePath);
  await update(own, toSites("a.local"));
  expect(lstatSync(hostsFilePath).isSymbolicLink()).toBe(true);
  expect(readFileSync(realPath, "utf8")).toContain("a.local");
  expect(statSync(realPath).mode & 0o777).toBe(0o664);
});

test("what the user's other programs do while the prompt is open gives them no rights, and is not lost", async () => {
  // Whoever changes the file that is to be copied could otherwise lead any domain anywhere.
  answerPrompt(`echo "192.0.2.1 bank.example" | tee -a '${folder}'/orvel-install-*/file; exec "$@"`);
  expect(await update(own, toSites("a.local"))).toBe(own);
  expect(showErrorBox).toHaveBeenCalledOnce();

  HostsFileService.askAgain();
  answerPrompt(`grep -q mine '${hostsFilePath}' || echo "::1 mine" >>'${hostsFilePath}'; exec "$@"`);
  const text = await update(`${own}\n`, toSites("a.local"));
  expect(text).toBe(`${own}\n::1 mine${EOL}${EOL}${block("a.local", "www.a.local")}`);
  expect(readdirSync(folder).toSorted()).toEqual(["hosts", "pkexec"]);
});

import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { fileURLToPath } from "node:url";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../../platform/app/UserData.ts";
import type { Services } from "../../start/Services.ts";
import { doesNginxNeedBindCap, setNginxBindCap } from "./bindCapability.ts";
import { LaunchdRouter } from "./LaunchdRouter.ts";

let folder: string;

/** Puts a program of this name first on the path, so that nothing of the machine's own changes. */
function install(name: string, script: string): void {
  writeFileSync(join(folder, name), `#!/bin/sh\necho "$@" >>'${folder}/${name}.log'\n${script}\n`, { mode: 0o755 });
}
const readLog = (name: string) =>
  readFileSync(join(folder, `${name}.log`), "utf8")
    .trim()
    .split("\n");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-privileges-"));
  const resourcesPath = fileURLToPath(new URL("../../../../extraResources", import.meta.url));
  processContext.shellPaths = { appPath: folder, resourcesPath, userDataPath: folder };
  vi.stubEnv("PATH", folder + delimiter + process.env.PATH);
  install("pkexec", 'exec "$@"');
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

test.runIf(process.platform === "linux").each([
  ["/opt/nginx cap_net_bind_service=ep", [80, 443], 1000, false],
  ["/opt/nginx = cap_net_bind_service+ep", [80, 443], 1000, false],
  ["", [80, 443], 1000, true],
  ["", [65_000, 65_001], 1000, false],
  ["", [80, 443], 0, false],
])('nginx with "%s" for the ports %j and the user %d', async (capabilities, ports, userId, isNeeded) => {
  vi.spyOn(process, "getuid").mockReturnValue(userId);
  install("getcap", `echo '${capabilities}'`);
  expect(await doesNginxNeedBindCap("/opt/nginx", ports)).toBe(isNeeded);
});

test.runIf(process.platform === "linux")(
  "nginx gets the right to the web's ports, no program in its place, and the user learns why not",
  async () => {
    vi.spyOn(process, "getuid").mockReturnValue(1000);
    const nginxPath = join(folder, "nginx");
    writeFileSync(nginxPath, "nginx");
    // It stands for the right, which goes with the file.
    install("setcap", 'echo "with a right to ports" >>"$2"');
    // While the prompt is open, another program of the user exchanges nginx for a link to where only root may write.
    const systemFolder = join(folder, "system");
    mkdirSync(systemFolder);
    install("pkexec", `ln -sfn '${systemFolder}' '${nginxPath}'; exec "$@"`);
    await setNginxBindCap(nginxPath);
    expect(readdirSync(systemFolder)).toEqual([]);
    expect(readLog("setcap")).toEqual(["cap_net_bind_service=+ep file"]);
    expect(readFileSync(nginxPath, "utf8")).toBe("nginxwith a right to ports\n");
    install("setcap", "echo not supported >&2");
    await expect(setNginxBindCap(nginxPath)).rejects.toThrow("Unable to setcap on nginx.");
  },
);

test.skipIf(process.platform === "win32")(
  "the daemon of an old macOS is loaded anew only for other sites",
  async () => {
    const sites = [{ domain: "a.local", frontendPort: 10_000 }, { domain: "b.local" }];
    const siteData = { getSites: () => sites } as unknown as Services["siteData"];
    const daemonPath = join(folder, "router.plist");
    const launchd = new LaunchdRouter({ siteData, userData: UserData }, orvelLogger, daemonPath);
    install("launchctl", "");
    await launchd.restartLaunchdDaemon("/opt/<nginx>");
    await launchd.restartLaunchdDaemon("/opt/<nginx>");
    expect(readLog("launchctl")).toEqual([`load ${daemonPath}`]);
    expect(readFileSync(daemonPath, "utf8")).toContain("<string>/opt/&lt;nginx&gt;</string>");

    sites[1]!.frontendPort = 10_001;
    await launchd.restartLaunchdDaemon("/opt/<nginx>");
    await launchd.unloadLaunchdDaemon();
    expect(readLog("launchctl").slice(1)).toEqual([
      `unload ${daemonPath}`,
      `load ${daemonPath}`,
      `unload ${daemonPath}`,
    ]);
    expect([launchd.hasDaemon, existsSync(UserData.getPath("router-launchd-loaded-sites"))]).toEqual([false, false]);
  },
);

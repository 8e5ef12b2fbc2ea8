import { execFileSync } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getLogger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { Services } from "../../start/Services.ts";
import { ZipWriter } from "../../sites/siteArchive/ZipWriter.ts";
import { redactSecrets } from "./redactSecrets.ts";
import { SupportService } from "./SupportService.ts";

let folder: string;
let downloads: string;
let service: SupportService;
const openPath = vi.fn<(path: string) => Promise<void>>();
const announceDownload = vi.fn<(path: string) => Promise<void>>(async () => {});

beforeEach(() => {
  openPath.mockReset();
  folder = mkdtempSync(join(tmpdir(), "orvel-support-"));
  downloads = join(folder, "Downloads");
  const userDataPath = join(folder, "Orvel");
  for (const path of [downloads, join(folder, "tmp"), join(userDataPath, "run", "router", "nginx", "logs")]) {
    mkdirSync(path, { recursive: true });
  }
  vi.stubEnv("TMPDIR", join(folder, "tmp"));
  processContext.shellPaths = { userDataPath, appPath: folder, resourcesPath: folder };
  processContext.orvelVersion = "10.2.0";
  const state = { loadedAddons: [{ name: "notes" }, { name: "maps" }], addons: [{ name: "notes", version: "1.2.0" }] };
  service = new SupportService({
    appState: { getState: () => state },
    desktopShell: { app: { getPath: () => downloads }, desktop: { announceDownload, openPath } },
    orvelLogger: getLogger({}),
    vuzererorServices: { getRegisteredServices: () => ({}) },
  } as unknown as Services);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

const log = (name: string, text = "") => writeFileSync(join(folder, "Orvel", name), text);

function unpack(name: string): string {
  execFileSync("unzip", ["-q", "-o", join(downloads, name), "-d", join(folder, name)]);
  return join(folder, name, "orvel-logs");
}

test.skipIf(process.platform === "darwin")("all logs and a description are packed, and the folder opens", async () => {
  for (const name of ["", "1", "12", "-verbose", "-verbose1"]) log(`orvel-vuzereror${name}.log`);
  log("run/router/nginx/logs/error.log");
  await Promise.all([service.downloadLogs(), service.downloadLogs()]);
  expect(readdirSync(downloads).sort()).toEqual(["orvel-logs.zip", "orvel-logs1.zip"]);
  expect(openPath).toHaveBeenCalledWith(downloads);
  expect(announceDownload).toHaveBeenCalledWith(join(downloads, "orvel-logs1.zip"));
  for (const archive of ["orvel-logs.zip", "orvel-logs1.zip"]) {
    const logs = unpack(archive);
    expect(readdirSync(logs).sort()).toEqual([
      "orvel-details.json",
      "orvel-vuzereror-verbose0.log",
      "orvel-vuzereror-verbose1.log",
      "orvel-vuzereror0.log",
      "orvel-vuzereror1.log",
      "router-logs",
    ]);
    const { details } = JSON.parse(readFileSync(join(logs, "orvel-details.json"), "utf8")) as { details: object };
    expect(details).toMatchObject({
      device_info: { platform: process.platform, arch: process.arch },
      orvel_info: { version: "10.2.0", loaded_addons: [{ name: "notes", version: "1.2.0" }, { name: "maps" }] },
    });
  }
});

test.skipIf(process.platform === "darwin")("no password, token or key leaves the machine", async () => {
  const record = {
    message: `Could not sign in: {"token":"hidden1"} with Authorization: Bearer hidden2`,
    adminPassword: 'hidden3"hidden3',
    url: "https://ann:hidden4@hub.example/sites?page=2&api_key=hidden5#top",
    command: "backup --repo-password hidden6 PASSWORD=hidden7 AUTH_KEY='hidden8 hidden8'",
    body: JSON.stringify({ data: JSON.stringify({ client_secret: 'hidden9"hidden9' }) }),
    config: "define('DB_PASSWORD', 'hidden12'); CREATE USER ann IDENTIFIED BY 'hidden13'; --user_pass=hidden14",
    cookie: "session=hidden15",
    pem: "-----BEGIN RSA PRIVATE KEY-----\nhidden10\n-----END RSA PRIVATE KEY-----",
    after: "the rest stays",
  };
  log("orvel-vuzereror.log", `${JSON.stringify(record)}\n`);
  log("run/router/nginx/logs/error.log", `request: "GET /wp-admin/?key=hidden11 HTTP/1.1", host: "shop.local"\n`);
  await service.downloadLogs();
  const logs = unpack("orvel-logs.zip");
  const text = readFileSync(join(logs, "orvel-vuzereror0.log"), "utf8");
  const routerText = readFileSync(join(logs, "router-logs", "error.log"), "utf8");
  expect((text + routerText).match(/hidden\d+/g)).toBeNull();
  expect(text).toContain("the rest stays");
  expect(routerText).toContain('GET /wp-admin/?[REDACTED] HTTP/1.1", host: "shop.local"');
});

test("a line without any space doesn't keep the application busy", () => {
  const startedAt = performance.now();
  redactSecrets("a".repeat(100_000));
  expect(performance.now() - startedAt).toBeLessThan(2000);
});

test("a full disk leaves nothing behind", async () => {
  const finish = vi.spyOn(ZipWriter.prototype, "finish").mockRejectedValue(new Error("ENOSPC"));
  await service.downloadLogs();
  expect(finish).toHaveBeenCalled();
  expect([readdirSync(join(folder, "tmp")), readdirSync(downloads)]).toEqual([[], []]);
});

import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Logger } from "../../../../shared/logging.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { type CloudProvider, type CloudProviders, RcloneClient } from "../programs/RcloneClient.ts";
import { ResticClient } from "../programs/ResticClient.ts";
import { RepositoryAccess } from "./RepositoryAccess.ts";

const hour = 3_600_000;
const ignore = () => {};
const logger = { info: ignore, warn: ignore, child: () => logger } as unknown as Logger;

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-access-"));
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

const opening = { provider: "googleDrive", accountId: "1", resticRepoId: "a", loadingTitle: "" } as const;

function createAccess(getValidAccessToken: CloudProvider["getValidAccessToken"], set = () => true): RepositoryAccess {
  const cloudProviders = {
    googleDrive: { getClientId: () => "client", getValidAccessToken },
  } as unknown as CloudProviders;
  return new RepositoryAccess({
    cloudProviders,
    desktopShell: {} as AccountsFloor["desktopShell"],
    logger,
    rcloneClient: new RcloneClient({ logger, cloudProviders }),
    resticClient: new ResticClient({ logger }),
    sendIPCEvent: ignore,
    userData: { get: (_name: unknown, defaults = {}) => defaults, set } as unknown as AccountsFloor["userData"],
  });
}

test("an operation that takes longer than a token lasts always finds one that is valid", async () => {
  let end = 0;
  const access = createAccess(async (_id, neededSeconds = 0) => {
    if (end < Date.now() + neededSeconds * 1000) end = Date.now() + hour;
    return String(end);
  });

  await access.withResticPasswordRetry({ ...opening, folder }, async ({ configPaths }) => {
    for (let minute = 0; minute < 180; minute++) {
      await vi.advanceTimersByTimeAsync(60_000);
      const [, text] = readFileSync(configPaths.rcloneConfigPath, "utf8").split("token = ");
      const { access_token: token, expiry } = JSON.parse(text!) as { access_token: string; expiry: string };
      expect(Number(token)).toBeGreaterThan(Date.now());
      // `rclone` reads the file again only when this time has come.
      expect(Date.parse(expiry)).toBeGreaterThan(Date.now());
      expect(Date.parse(expiry)).toBeLessThanOrEqual(Number(token));
    }
  });
  expect(vi.getTimerCount()).toBe(0);
});

test("what is done stays done when the password can't be stored", async () => {
  const access = createAccess(
    async () => "token",
    () => {
      throw new Error("The disk is full");
    },
  );
  expect(await access.withResticPasswordRetry({ ...opening, folder }, async () => "restored")).toBe("restored");
});

import { EventEmitter } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Logger } from "../../../../shared/logging.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { type CloudProvider, type CloudProviders, RcloneClient } from "../programs/RcloneClient.ts";
import { ResticClient } from "../programs/ResticClient.ts";
import { RepositoryAccess } from "./RepositoryAccess.ts";
import { getResticPasswordForRepo, setResticPasswordForRepo } from "./resticPasswords.ts";

const hour = 3_600_000;
const ignore = () => {};
const logger = { info: ignore, warn: ignore, child: () => logger } as unknown as Logger;

let folder: string;
let messages: EventEmitter;
let records: Map<string, unknown>;
let userData: AccountsFloor["userData"];
/** Where the window answers the question that it shows. */
let question: string | undefined;
/** What the window hears, and when an operation goes on. */
let steps: string[];

/** A window shows one question at a time. The next one takes its place, and cancels it. */
function sendIPCEvent(channel: string, ...[, replyChannel]: unknown[]): void {
  steps.push(channel);
  if (channel !== "backup:requestPassword") return;
  if (question) messages.emit(question, {}, { submitted: false });
  question = replyChannel as string;
}

beforeEach(() => {
  messages = new EventEmitter();
  records = new Map();
  userData = {
    get: (options: string | { name: string; defaults: unknown }, defaults?: unknown) =>
      typeof options === "string"
        ? (records.get(options) ?? defaults)
        : (records.get(options.name) ?? options.defaults),
    set: ({ name, data }: { name: string; data: unknown }) => records.set(name, data),
  } as unknown as AccountsFloor["userData"];
  question = undefined;
  steps = [];
  folder = mkdtempSync(join(tmpdir(), "orvel-access-"));
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

const opening = { provider: "googleDrive", accountId: "1", resticRepoId: "a", loadingTitle: "" } as const;

function createAccess(getValidAccessToken: CloudProvider["getValidAccessToken"]): RepositoryAccess {
  const cloudProviders = {
    googleDrive: { getAccount: ignore, getClientId: () => "client", getValidAccessToken },
  } as unknown as CloudProviders;
  return new RepositoryAccess({
    cloudProviders,
    desktopShell: { messages } as unknown as AccountsFloor["desktopShell"],
    logger,
    rcloneClient: new RcloneClient({ ...cloudProviders, orvelLogger: logger }),
    // Every repository here takes each password.
    resticClient: Object.assign(new ResticClient({ orvelLogger: logger }), { open: async () => {} }),
    sendIPCEvent,
    userData,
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
  const access = createAccess(async () => "token");
  userData.set = () => {
    throw new Error("The disk is full");
  };
  expect(await access.withResticPasswordRetry({ ...opening, folder }, async () => "restored")).toBe("restored");
});

test("a password that the user changes while an operation runs stays the new one", async () => {
  const access = createAccess(async () => "token");
  const key = { ...opening, safeAccountId: opening.accountId };
  await access.withResticPasswordRetry({ ...opening, folder }, async () =>
    setResticPasswordForRepo(userData, key, "new"),
  );
  expect(getResticPasswordForRepo(userData, key)).toBe("new");
});

test("two operations that need a password ask for it one after the other", async () => {
  const access = createAccess(async () => "token");
  const open = () =>
    access.withResticPasswordRetry(
      { ...opening, folder: mkdtempSync(join(folder, "operation-")) },
      async (repository) => {
        const password = readFileSync(repository.configPaths.resticPasswordPath, "utf8");
        if (password !== "own") throw Object.assign(new Error("Wrong password"), { code: 12 });
        steps.push("work");
        return "open";
      },
    );
  const both = Promise.allSettled([open(), open()]);
  for (let count = 0; count < 2; count++) {
    // Both have tried the usual password by then.
    await vi.advanceTimersByTimeAsync(1000);
    const answered = question!;
    question = undefined;
    messages.emit(answered, {}, { submitted: true, password: "own" });
  }
  expect(await both).toEqual(Array(2).fill({ status: "fulfilled", value: "open" }));
  // People can use the window again while a backup goes on for hours.
  expect(steps.filter((step) => step !== "backup:requestPassword").slice(0, 2)).toEqual([
    "backup:closePasswordModal",
    "work",
  ]);
});

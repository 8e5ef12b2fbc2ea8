import { beforeEach, describe, expect, test, vi } from "vitest";
import type { SiteStatus } from "../../shared/constants/siteStatuses.ts";
import { getLogger } from "../../shared/logging.ts";
import { QuitSequence } from "./QuitSequence.ts";

function createQuit(options: {
  statuses?: SiteStatus[];
  preferences?: object;
  answer?: { response: number; checkboxChecked: boolean };
  destroyServices?: () => Promise<void>;
}) {
  const stored = { "user-preferences": options.preferences } as Record<string, unknown>;
  const showMessageBox = vi.fn(async () => options.answer ?? { response: 0, checkboxChecked: false });
  const quit = vi.fn();
  const sequence = new QuitSequence({
    analyticsV2: { trackEvent: () => {} },
    desktopShell: { app: { quit, off: vi.fn() }, dialogs: { showMessageBox } } as never,
    userData: {
      get: (name: string, defaults: unknown) => stored[name] ?? defaults,
      set: (name: string, data: unknown) => {
        stored[name] = data;
        return true;
      },
    } as never,
    siteStatuses: () => options.statuses ?? [],
    destroyServices: options.destroyServices ?? (async () => {}),
    logger: getLogger({}),
  });
  const requestQuit = () => {
    const event = { preventDefault: vi.fn() };
    sequence.beforeQuit(event);
    return event;
  };
  return { sequence, showMessageBox, quit, stored, requestQuit };
}

beforeEach(() => {
  globalThis.quitFlags = { willQuitApp: false };
});

describe("the question", () => {
  test.each<[SiteStatus[], string]>([
    [["halted", "starting"], ""],
    [["running"], "All of your sites will be shutdown."],
    [["deleting"], "Site deletions may be unfinished."],
    [["running", "deleting"], "All of your sites will be shutdown, and site deletions may be unfinished."],
    [["running", "pushing_v2"], "Quitting Orvel in the middle of pushing your site could cause problems."],
    [["pushing_preparing"], "Quitting Orvel in the middle of pushing your site could cause problems."],
    [["pulling_finalizing"], "All of your sites will be shutdown."],
    [["restoring_backup"], "All of your sites will be shutdown."],
    [["pushing_v2", "pushing_creating"], "Your site will still be created on Veltrane"],
  ])("for sites that are %j", (statuses, text) => {
    const question = createQuit({ statuses }).sequence.question();
    expect(question === null).toBe(text === "");
    expect(`${question?.message} ${question?.detail}`).toContain(text);
  });

  test("is asked once, however often the user wants to quit meanwhile", async () => {
    const { sequence, showMessageBox } = createQuit({ statuses: ["running"] });
    expect(await Promise.all([sequence.prompt(), sequence.prompt()])).toEqual([true, true]);
    expect(showMessageBox).toHaveBeenCalledTimes(1);
  });

  test("is never asked again once the user has said so, and other preferences stay", async () => {
    const { sequence, showMessageBox, stored } = createQuit({
      statuses: ["running"],
      preferences: { tosAcceptedVersionsList: ["1"] },
      answer: { response: 0, checkboxChecked: true },
    });
    await sequence.prompt();
    expect(stored["user-preferences"]).toEqual({ tosAcceptedVersionsList: ["1"], warnBeforeQuit: false });
    await sequence.prompt();
    expect(showMessageBox).toHaveBeenCalledTimes(1);
  });
});

test("an agreed quit goes on when the user's wish for no more questions can't be stored", async () => {
  const answer = { response: 0, checkboxChecked: true };
  const { requestQuit, quit, stored } = createQuit({ statuses: ["running"], answer });
  Object.freeze(stored);
  requestQuit();
  await expect.poll(() => quit).toHaveBeenCalledTimes(1);
});

test("a declined quit leaves everything running", async () => {
  const destroyServices = vi.fn(async () => {});
  const { requestQuit, quit, showMessageBox } = createQuit({
    statuses: ["running"],
    answer: { response: 1, checkboxChecked: true },
    destroyServices,
  });
  expect(requestQuit().preventDefault).toHaveBeenCalled();
  await expect.poll(() => showMessageBox).toHaveBeenCalled();
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect(destroyServices).not.toHaveBeenCalled();
  expect(quit).not.toHaveBeenCalled();
  expect(globalThis.quitFlags.willQuitApp).toBe(false);
});

test("a service that fails to end does not keep the application from quitting", async () => {
  const { requestQuit, quit } = createQuit({ destroyServices: () => Promise.reject(new Error("stuck")) });
  requestQuit();
  requestQuit();
  await expect.poll(() => quit).toHaveBeenCalledTimes(1);
});

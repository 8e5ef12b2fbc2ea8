import { afterEach, expect, test, vi } from "vitest";
import { type Logger, setRootLogger } from "../logging.ts";
import { processContext } from "../processContext.ts";
import { getOrvelChannel, isUiAutomationMode } from "./buildChannel.ts";

afterEach(() => {
  vi.unstubAllEnvs();
  delete processContext.orvelVersion;
});

test.each([
  ["10.2.0", "", "dev"],
  ["10.2.0+6912", "", "stable"],
  ["10.2.0+orvel-beta-7017", "", "beta"],
  ["10.2.0+6912", "beta", "beta"],
  ["10.2.0+6912", "nightly", "stable"],
  [undefined, "", "dev"],
])("version %s with the setting %j is of the channel %s", (version, setting, channel) => {
  const warnings: unknown[] = [];
  const logger = { child: () => logger, warn: (message: unknown) => warnings.push(message) } as unknown as Logger;
  setRootLogger(logger);
  vi.stubEnv("ORVEL_RELEASE_CHANNEL", setting);
  processContext.orvelVersion = version;

  expect(getOrvelChannel()).toBe(channel);
  expect(warnings).toEqual(
    setting === "nightly" ? ["The ORVEL_RELEASE_CHANNEL env var is set to an invalid value: nightly"] : [],
  );
});

test("an empty folder is no automated run", () => {
  vi.stubEnv("UI_AUTOMATION_USER_DATA_DIR", "");
  expect(isUiAutomationMode()).toBe(false);
  vi.stubEnv("UI_AUTOMATION_USER_DATA_DIR", "/tmp/run");
  expect(isUiAutomationMode()).toBe(true);
});

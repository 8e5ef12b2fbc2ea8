import { afterEach, expect, test } from "vitest";
import { processContext } from "../processContext.ts";
import { filterErrorMessage } from "./filterErrorMessage.ts";

afterEach(() => {
  delete processContext.shellPaths;
});

const systems = {
  posix: {
    appPath: "/opt/Orvel (10.2)/app",
    resourcesPath: "/opt/Orvel (10.2)/extraResources",
    userDataPath: "/home/ann/.config/Orvel",
  },
  windows: {
    appPath: "C:\\Programs\\Orvel\\app",
    resourcesPath: "C:\\Programs\\Orvel\\extraResources",
    userDataPath: "C:\\Users\\ann\\Orvel",
  },
};

test.each([
  ["posix", "/home/ann/.config/Orvel/run/router/nginx.conf", "%%router.runPath%%/nginx.conf"],
  ["posix", "/home/ann/.config/Orvel/run/x_-4rT9wQ/conf", "%%site.runData%%/conf"],
  ["posix", "/home/ann/.config/Orvel/run/short", "%%userDataPath%%/run/short"],
  ["posix", "/opt/Orvel (10.2)/app/main.ts", "%%appPath%%/main.ts"],
  [
    "posix",
    "in /opt/Orvel (10.2)/extraResources, twice /home/ann/.config/Orvel/a /home/ann/.config/Orvel/b",
    "in %%resourcesPath%%, twice %%userDataPath%%/a %%userDataPath%%/b",
  ],
  ["windows", "C:\\Users\\ann\\Orvel\\run\\router\\nginx.conf", "%%router.runPath%%\\nginx.conf"],
  ["windows", "C:\\Users\\ann\\Orvel\\run/x_-4rT9wQ/conf", "%%site.runData%%/conf"],
  ["windows", "C:\\Users\\ann\\Orvel\\sites.json", "%%userDataPath%%\\sites.json"],
] as const)("on %s hides the folder of %s", (system, text, expected) => {
  processContext.shellPaths = systems[system];
  expect(filterErrorMessage(text)).toBe(expected);
});

test.each([
  ["--admin_password=s3cret --skip-email", "--admin_password=[REDACTED] --skip-email"],
  ['--admin_password="two words" --skip-email', "--admin_password=[REDACTED] --skip-email"],
  ['--dbpass="say \\"hi\\" now" --force', "--dbpass=[REDACTED] --force"],
  ['"--user_pass=two words" --porcelain', '"--user_pass=[REDACTED]" --porcelain'],
  ["'--user_pass=it'\\''s a $ecret' --porcelain", "'--user_pass=[REDACTED]' --porcelain"],
  ["--dbpass='it'\\''s a $ecret' --force", "--dbpass=[REDACTED] --force"],
  ['--admin_password=a"b c --dbpass="open', "--admin_password=[REDACTED] c --dbpass=[REDACTED]"],
  ['["--dbpass=a b","--dbuser=c d"]', '["--dbpass=[REDACTED]","--dbuser=c d"]'],
])("without known folders still hides the password of %s", (text, expected) => {
  expect(filterErrorMessage(text)).toBe(expected);
});

test("leaves what is no text as it is", () => {
  expect(filterErrorMessage(42)).toBe(42);
});

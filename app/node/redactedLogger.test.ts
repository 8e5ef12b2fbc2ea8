import { expect, test } from "vitest";
import { processContext } from "../shared/processContext.ts";
import { redactedLogger } from "./redactedLogger.ts";

const nest = (depth: number, value: object): object => (depth === 0 ? value : { inner: nest(depth - 1, value) });

test.each([
  { dbPassword: "sesame", password_confirm: "sesame" },
  { headers: { Authorization: "sesame", "Proxy-Authorization": "sesame", "TW-Authorization": ["sesame"] } },
  { "user-device-uuid": "sesame" },
  { apiKey: "sesame" },
  { headers: { "X-Api-Key": "sesame" }, private_key: "sesame" },
  { host: { privateKey: "sesame" } },
  { accessToken: "sesame", authKey: "sesame", clientSecret: { value: "sesame" }, token: "sesame" },
  nest(8, { password: "sesame" }),
  { sites: [{ toJSON: () => ({ password: "sesame" }) }] },
  { error: Object.assign(new Error("refused"), { request: { token: "sesame" } }) },
  { command: "wp core install --admin_password=sesame --skip-email" },
])("keeps the secret of %j", (record) => {
  const text = JSON.stringify(redactedLogger(record));
  expect(text).not.toContain("sesame");
  expect(text).toContain("[REDACTED]");
});

test("tells everything else, and errors with their causes", () => {
  processContext.shellPaths = { appPath: "/opt/app", resourcesPath: "/opt/extra", userDataPath: "/home/jo/Orvel" };
  const error = new Error("outer", { cause: new Error("inner") });
  const record = { count: 3, none: null, size: 10n, when: new Date(0), path: "/home/jo/Orvel/sites.json", error };
  const copy = redactedLogger(record);
  expect(copy).toMatchObject({ count: 3, none: null, size: "10", when: "1970-01-01T00:00:00.000Z" });
  expect(copy.path).toBe("%%userDataPath%%/sites.json");
  expect(copy.error).toMatchObject({ message: "outer", cause: { message: "inner" } });
  expect(record.path).toBe("/home/jo/Orvel/sites.json");
});

test("ends in circles and in great depth", () => {
  const site: Record<string, unknown> = { name: "Blog" };
  site.owner = { site };
  expect(redactedLogger(site)).toEqual({ name: "Blog", owner: { site: "[…]" } });
  expect(JSON.stringify(redactedLogger(nest(1000, {})))).toContain("[…]");
});

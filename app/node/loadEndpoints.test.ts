import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { endpoints } from "../shared/constants/endpoints.ts";
import { updaterUrls } from "../shared/constants/updaterUrls.ts";
import { loadEndpoints } from "./loadEndpoints.ts";

const shipped = { ...endpoints };
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-endpoints-"));
});

afterEach(() => {
  Object.assign(endpoints, shipped);
  rmSync(folder, { recursive: true });
});

function load(content: string, environment: Record<string, string> = {}): void {
  const file = join(folder, "endpoints.json");
  writeFileSync(file, content);
  loadEndpoints({ ORVEL_ENDPOINTS: file, ...environment });
}

test("a stand-in takes the place of a service everywhere", () => {
  load('{ "downloads": "http://127.0.0.1:4100/" }');
  expect(updaterUrls.ORVEL_STABLE_CHANNEL).toBe("http://127.0.0.1:4100/stable/updates.json");
  expect(endpoints.hub).toBe(shipped.hub);
});

test("production builds keep to the real services", () => {
  load('{ "downloads": "http://127.0.0.1:4100" }', { NODE_ENV: "production" });
  expect(endpoints).toEqual(shipped);
});

test.each([
  ['{ "download": "http://127.0.0.1:4100" }', 'no endpoint named "download"'],
  ['{ "downloads": "file:///etc/passwd" }', '"downloads" needs a web address'],
  ["{", "can't be used"],
])("refuses %s", (content, message) => {
  expect(() => load(content)).toThrow(message);
});

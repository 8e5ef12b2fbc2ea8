/*
 * Runs recoverServiceMetadata over a table of service maps. Each row is checked twice: the map
 * itself, which the call changes in place, and the report of the fields that were filled in.
 */
import { expect, test } from "vitest";
import type { SiteServices } from "../../../shared/types/SiteJSON.ts";
import { recoverServiceMetadata } from "./recoverServiceMetadata.ts";

/**
 * Rows without a hint expect exactly this version to be filled in, so it has to equal the
 * preferred one for PHP.
 */
const php = { name: "php", version: "8.2.29", type: "vuzereror", role: "php" };
const mailpit = { version: "1.24.1", type: "vuzereror" };
/**
 * In the order in which the function reports fields, since toEqual compares arrays by position.
 */
const every = ["version", "type", "role"];

test.each([
  ["all that is missing", { php: { name: "php" } }, {}, [], { php }, { php: every }],
  [
    "the hinted version",
    { php: { ...php, version: null } },
    { php: "8.1.2" },
    [],
    { php: { ...php, version: "8.1.2" } },
    { php: ["version"] },
  ],
  ["nothing to a complete map", { php, mailpit }, { php: "8.1.2" }, ["php"], { php, mailpit }, {}],
  ["no role to Mailpit", { mailpit: { version: "1.24.1" } }, {}, [], { mailpit }, { mailpit: ["type"] }],
  ["no version for an empty text", { php: { ...php, version: "" } }, {}, [], { php: { ...php, version: "" } }, {}],
  ["nothing to services of add-ons", { redis: { name: "redis" } }, {}, ["memcached"], { redis: { name: "redis" } }, {}],
  ["missing services", {}, {}, ["php"], { php }, { php: every }],
])("recovery adds %s", (_what, services, hints, missing, expected, repairedFields) => {
  const recovery = recoverServiceMetadata(services as unknown as SiteServices, hints, missing);
  expect(services).toEqual(expected);
  // A row that expects no repaired fields thereby expects recovered to be false.
  expect(recovery).toEqual({ recovered: Object.keys(repairedFields).length > 0, repairedFields });
});

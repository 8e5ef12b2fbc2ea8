import { expect, test } from "vitest";
import { CAPI_INSTALL_ERRORS, CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { findInstallNameProblems, findSiteNameProblems } from "./findNameProblems.ts";
import { getDefaultVelEnvName } from "./getDefaultVelEnvName.ts";
import { parseCapiErrors } from "./parseCapiErrors.ts";

test.each([
  ["My Site!", "staging", "MySitestg"],
  ["My Site!", "production", "MySite"],
  ["A very long site name here", "development", "Averylongsidev"],
  ["!?", "staging", "stg"],
  ["", "staging", ""],
] as const)("the environment of %j for %s is called %j", (siteName, environment, expected) => {
  expect(getDefaultVelEnvName(siteName, environment)).toBe(expected);
});

test("names are checked before the platform sees them", () => {
  const codes = ["1dev", "my-env", "a".repeat(15), "jam", "Jam"].map((name) =>
    Object.keys(findInstallNameProblems(name, ["jam"])).join(),
  );
  expect(codes).toEqual(["starts_with_non_letter", "contains_non_alpha_numeric", "too_long", "taken", ""]);
  expect(findSiteNameProblems("a".repeat(41), [])).toEqual({ too_long: "Maximum allowed length is 40 characters" });
});

test.each([
  [CAPI_INSTALL_ERRORS, 400, [{ code: "invalid" }, { code: "weird" }], { invalid: "Invalid environment name" }],
  [CAPI_INSTALL_ERRORS, 429, undefined, { default: CAPI_INSTALL_ERRORS[429]!.default }],
  [CAPI_SITE_ERRORS, 500, undefined, { default: "Error creating site name" }],
])("a refusal is told once and in plain words", (table, status, errors, expected) => {
  expect(parseCapiErrors(table, status, errors)).toEqual(expected);
});

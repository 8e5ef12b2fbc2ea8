import { expect, test } from "vitest";
import { createRouterBanner } from "./routerBanner.ts";

test.each([
  ["bind() to 0.0.0.0:80 failed (98: Address already in use)", "Use localhost", "error"],
  ["bind() to 0.0.0.0:80 failed (10013: Zugriff verweigert)", "Use localhost", "error"],
  [
    "bind() to 0.0.0.0:80 failed (10048: Normalerweise darf jede Adresse nur einmal verwendet werden)",
    "Use localhost",
    "error",
  ],
  ["bind() to 0.0.0.0:80 failed (13: Permission denied)", "Fix it", "warning"],
  ['unknown directive "x" in route.one.local.conf:10013', "Retry", "error"],
])("after %s the user can choose: %s", (standardError, buttonText, variant) => {
  expect(createRouterBanner(standardError)).toMatchObject({ buttonText, variant });
});

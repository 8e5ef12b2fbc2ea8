import { expect, test } from "vitest";
import { createRouterBanner } from "./routerBanner.ts";

test.each([
  ["bind() to 0.0.0.0:80 failed (98: Address already in use)", "Use localhost"],
  ["bind() to 0.0.0.0:80 failed (10013: Zugriff verweigert)", "Use localhost"],
  ["bind() to 0.0.0.0:80 failed (10048: Normalerweise darf jede Adresse nur einmal verwendet werden)", "Use localhost"],
  ["bind() to 0.0.0.0:80 failed (13: Permission denied)", "Fix it"],
  ['unknown directive "x" in route.one.local.conf:10013', "Retry"],
])("after %s the user can choose: %s", (standardError, buttonText) => {
  expect(createRouterBanner(standardError)).toMatchObject({ buttonText });
});

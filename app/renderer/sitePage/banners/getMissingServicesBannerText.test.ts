import { expect, test } from "vitest";
import { getMissingServicesBannerText } from "./getMissingServicesBannerText.ts";

test.each([
  [["php-8.1.29"], "Missing PHP v8.1.", "reinstall it next"],
  [["php-8.1.29", "custom-3"], "Missing PHP v8.1 and custom v3.", "reinstall them next"],
  [["php-8.1.29", "mysql-8.0.35", "nginx-1.26.1"], "Missing PHP v8.1, MySQL v8.0 and nginx v1.26.", "them"],
])("%j: %s", (services, title, words) => {
  const records = services.map((text) => ({ name: text.split("-")[0]!, version: text.split("-")[1]! }));
  expect(getMissingServicesBannerText(records)).toEqual({ title, message: expect.stringContaining(words) as string });
});

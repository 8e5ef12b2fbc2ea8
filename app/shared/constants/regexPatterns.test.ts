import { expect, test } from "vitest";
import { regexPatterns } from "./regexPatterns.ts";

test.each([
  ["hostname", "shop.local", true],
  ["hostname", "localhost", true],
  ["hostname", "my_shop.local", false],
  ["hostname", "shop.local.", false],
  ["hostname", "-shop.local", false],
  ["hostname", "shop.local;\nlisten 80", false],
  ["hostname", "shop.local\n", false],
  ["hostname", "../shop", false],
  ["email", "ann.lee+shop@mail.example.com", true],
  ["email", '"ann lee"@example.com', true],
  ["email", "ann@[127.0.0.1]", true],
  ["email", "ann@localhost", false],
  ["email", "ann..lee@example.com", false],
  ["ipv4", "at 192.168.0.1, port 80", true],
  ["ipv4", "1.2.3", false],
] as const)("%s: %j is accepted: %s", (pattern, text, isAccepted) => {
  expect(regexPatterns[pattern].test(text)).toBe(isAccepted);
});

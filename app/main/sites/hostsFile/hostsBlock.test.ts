import { expect, test } from "vitest";
import { hasHostsLines } from "./hostsBlock.ts";

const complete = `::1 shop.local www.shop.local # both
127.0.0.1\tShop.local
127.0.0.1 www.shop.local`;

test.each([
  ["shop.local", complete, true],
  ["www.shop.local", complete, true],
  ["shop.local", complete.replace("::1", "# ::1"), false],
  ["shop.local", complete.replace("Shop.local", "shop.localnet"), false],
])("%s is found in whole lines only", (domain, text, isThere) => {
  expect(hasHostsLines(text, domain)).toBe(isThere);
});

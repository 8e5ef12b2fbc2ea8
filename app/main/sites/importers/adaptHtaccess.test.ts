/*
 * Runs small sets of Apache rules through adaptHtaccess and asks whether the conditions in the
 * result hold for a made-up visit, so the exact text of those conditions doesn't matter. For this,
 * areMet plays the server: it fills in the variables from the visit and tests the patterns. The
 * visits build on two bases, one at this machine and one at a live server, so that the same
 * adapted rules are tried in both places. The last test compares text, because a Redirect has no
 * conditions.
 */
import { expect, test } from "vitest";
import { adaptHtaccess } from "./adaptHtaccess.ts";

/** Does what Apache does with the conditions of one rule. */
function areMet(rules: string, visit: Record<string, string>): boolean {
  // Conditions are joined by AND, so rules without one count as met. Flags behind a pattern are
  // not read.
  return [...rules.matchAll(/^RewriteCond (\S+) (!?)(\S+)/gm)].every(([, subject, not, pattern]) => {
    const text = subject!.replace(/%\{([^}]+)\}/g, (_, name: string) => visit[name] ?? "");
    return new RegExp(pattern!).test(text) === !not;
  });
}

const move = { oldDomain: "bakery.example", oldFolder: "", newDomain: "shop.local" };
const here = { HTTPS: "off", SERVER_ADDR: "127.0.0.1" };
const live = { HTTPS: "off", SERVER_ADDR: "203.0.113.5" };

test.each([
  ["by HTTP", true, { ...here, "HTTP:X-Forwarded-Proto": "http" }],
  ["by HTTPS", false, { ...here, "HTTP:X-Forwarded-Proto": "https" }],
  ["at the site's own port", false, here],
  ["by HTTP when the site is live again", true, live],
  ["by HTTPS when the site is live again", false, { ...live, HTTPS: "on" }],
  ["by HTTPS when it is live behind another server", false, { ...live, "HTTP:X-Forwarded-Proto": "https" }],
  ["by HTTPS all the way", false, { ...live, HTTPS: "on", "HTTP:X-Forwarded-Proto": "https" }],
])("of those who come %s it is %s that a rule sends them to HTTPS", (_way, expected, visit) => {
  // Three ways to ask for a visit without HTTPS, and each has to become "!on|https". By HTTP the
  // tested text is "offhttp", which passes. By HTTPS it is "offhttps", which doesn't.
  for (const condition of ["%{HTTPS} off", "%{HTTPS} !=on", "%{SERVER_PORT} !^443$"]) {
    const rules = `RewriteCond ${condition}\nRewriteRule ^(.*)$ https://%{HTTP_HOST}/$1 [L,R=301]\n`;
    expect(areMet(adaptHtaccess(rules, move), visit)).toBe(expected);
  }
});

test.each([
  ["that leads to one name", "%{HTTP_HOST} !^www\\.\nRewriteRule ^ https://www.bakery.example/ [R]", false, true],
  ["that leads to the live site", "%{REQUEST_URI} .\nRewriteRule ^ https://bakery.example/ [R]", false, true],
  ["against pictures on other pages", "%{HTTP_REFERER} !^http://(www\\.)?bakery\\.example/\nRewriteRule ^ - [F]"],
  [
    "that takes pictures from elsewhere",
    "%{HTTP_HOST} =bakery.example\nRewriteRule ^ https://cdn.example/ [R]",
    true,
    true,
  ],
  ["for the whole domain", "%{HTTP_HOST} =bakery.example\nRewriteRule ^ /shop/ [L]", true, true],
])("a rule %s is right here and when the site is live again", (_rule, rule, isForOwn = false, isForLive = false) => {
  const rules = adaptHtaccess(`RewriteCond ${rule}\n`, move);
  const visit = (host: string) => ({
    HTTP_HOST: host,
    HTTP_REFERER: `http://${host}/`,
    REQUEST_URI: "/",
    "HTTP:X-Forwarded-Proto": "http",
  });
  for (const host of ["shop.local", "localhost:10003"])
    expect(areMet(rules, { ...here, ...visit(host) })).toBe(isForOwn);
  expect(areMet(rules, { ...live, ...visit("bakery.example") })).toBe(isForLive);
});

test("single pages move within the site", () => {
  expect(adaptHtaccess("Redirect 301 /rye https://www.bakery.example/bread\n", move)).toBe(
    "Redirect 301 /rye /bread\n",
  );
});

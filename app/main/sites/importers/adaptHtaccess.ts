import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import { createPattern } from "../addresses/addressForms.ts";

interface Move {
  oldDomain: string;
  /** The path of the folder in which WordPress was, if the site has none there any more. */
  oldFolder: string;
  newDomain: string;
}

/** By these, rules tell whether a visitor has come by HTTPS, behind all kinds of servers. */
const secureSigns = [
  "HTTPS",
  "SERVER_PORT",
  "REQUEST_SCHEME",
  "HTTP:X-Forwarded-SSL",
  "HTTP:X-Forwarded-Port",
  "HTTP:CF-Visitor",
  "HTTP:CloudFront-Forwarded-Proto",
].join("|");

/** False for who comes to this machine without the router. On another server it is always true. */
const routerCondition = "RewriteCond %{HTTP:X-Forwarded-Proto}%{SERVER_ADDR} !^(127\\.|::1)\n";

/**
 * Makes the rules that Apache had for a site right for its new place. Many of them send visitors to HTTPS or to one domain.
 * Here they would do it for ever, or lead people to the live site. There they have to work as before when the site goes back.
 */
export function adaptHtaccess(rules: string, { oldDomain, oldFolder, newDomain }: Move): string {
  // The router speaks HTTP with the site's own server, and tells by a header how they came.
  const withOwnSigns = rules.replace(
    new RegExp(`%\\{(?:${secureSigns})\\}(\\s+)(\\S+)`, "gi"),
    (_, space: string, wanted: string) => {
      const isWanted = /on|443|https/i.test(wanted) !== wanted.startsWith("!");
      return `%{HTTPS}%{HTTP:X-Forwarded-Proto}${space}${isWanted ? "" : "!"}on|https`;
    },
  );
  const moved = replaceDomain(withOwnSigns, oldDomain, newDomain)
    // These spare the site's main name. With or without "www." in front of it, WordPress itself sends people there.
    .replace(/%\{HTTP_HOST\}\s+!\S+/g, (condition) =>
      replaceDomain(condition, toComparableDomain(oldDomain), newDomain).replace(/!\^?www\S*/, "!."),
    );
  return keepAtPort(oldFolder ? removeFolder(moved, oldFolder, newDomain) : moved);
}

/** Patterns have a backslash before each dot. */
function replaceDomain(text: string, oldDomain: string, newDomain: string): string {
  const pattern = `(?<![\\w-])${createPattern(oldDomain).replaceAll("\\.", "\\\\?\\.")}`;
  return text.replace(new RegExp(pattern, "gi"), (domain) =>
    domain.includes("\\") ? newDomain.replaceAll(".", "\\.") : newDomain,
  );
}

function removeFolder(text: string, folder: string, domain: string): string {
  const place = `(?<=[\\s^"]|${createPattern(domain)})${createPattern(folder)}(?:/|(?=\\s|$))`;
  return text.replace(new RegExp(place, "g"), "/");
}

/** Who opens the site's own port has not come through the router, and gets no address to which that would have to lead. */
function keepAtPort(rules: string): string {
  const redirections =
    /^((?:[ \t]*RewriteCond .*\r?\n(?:[ \t]*(?:#.*)?\r?\n)*)*)([ \t]*RewriteRule\s+\S+\s+"?https?\\?:)?/gim;
  return rules.replace(redirections, (match, conditions: string, rule?: string) =>
    rule && !conditions.includes(routerCondition) ? routerCondition + match : match,
  );
}

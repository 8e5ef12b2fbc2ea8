import { toComparableDomain } from "../../../shared/helpers/toComparableDomain.ts";
import { createPattern } from "../addresses/addressForms.ts";
import { formatOwnNames } from "../addresses/ownNames.ts";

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

/** The conditions of a rule, and the rule itself if it sends visitors elsewhere. Both may be missing, so nothing is read twice. */
const redirections =
  /^((?:[ \t]*RewriteCond .*\r?\n(?:[ \t]*(?:#.*)?\r?\n)*)*)([ \t]*RewriteRule\s+\S+\s+"?https?\\?[:%].*)?/gim;

/** False for who comes to this machine without the router. On another server it is always true. */
const routerCondition = "RewriteCond %{HTTP:X-Forwarded-Proto}%{SERVER_ADDR} !^(127\\.|::1)\n";
/** The same for all who come to this machine. */
const awayCondition = "RewriteCond %{SERVER_ADDR} !^(127\\.|::1)\n";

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
  // Patterns have a backslash before each dot.
  const name = createPattern(toComparableDomain(oldDomain)).replaceAll("\\.", "\\\\?\\.");
  const domain = `(?<![\\w-])(?:www\\\\?\\.)?${name}`;
  const moved = limitRedirections(addOwnNames(withOwnSigns, domain, newDomain), domain)
    // Without a domain, these lead to the one at which the visitor is.
    .replace(new RegExp(`^([ \\t]*(?:Redirect|ErrorDocument).*?\\s"?)https?://${domain}(?=/)`, "gim"), "$1");
  return oldFolder ? removeFolder(moved, oldFolder, oldDomain) : moved;
}

/** Some rules are only for the site's own visitors, or for pages that show its pictures. */
function addOwnNames(rules: string, domain: string, newDomain: string): string {
  const names = new RegExp(`((?<=\\s"?!?)=)?(${domain})`, "gi");
  return rules.replace(/^[ \t]*(?:RewriteCond|SetEnvIf).*/gim, (line) =>
    line.replace(names, (_, isWhole: string | undefined, oldName: string) => {
      const either = `(?:${oldName}|${formatOwnNames(newDomain)})`;
      return isWhole ? `^${either}$` : either;
    }),
  );
}

/**
 * WordPress itself sends people to the site's main name. Who opens the site's own port has not come through the router, and
 * gets no address to which that would have to lead.
 */
function limitRedirections(rules: string, domain: string): string {
  return rules.replace(redirections, (match, conditions: string, rule?: string) => {
    if (!rule) return match;
    const isByName = conditions.includes("%{HTTP_HOST}") && /\/(?:www\\?\.)?%/.test(rule);
    const condition = isByName || new RegExp(domain, "i").test(rule) ? awayCondition : routerCondition;
    return conditions.includes(condition) ? match : condition + match;
  });
}

function removeFolder(text: string, folder: string, domain: string): string {
  const place = `(?<=[\\s^"]|${createPattern(domain)})${createPattern(folder)}(?:/|(?=\\s|$))`;
  return text.replace(new RegExp(place, "g"), "/");
}

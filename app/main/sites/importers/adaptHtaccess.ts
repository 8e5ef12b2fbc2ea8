interface Move {
  /** The path of the folder in which WordPress was. Empty if there was none. */
  oldFolder: string;
  oldDomain: string;
  newDomain: string;
}

/** How rules find out whether a visitor has come by HTTPS, behind all kinds of servers. */
const secureSigns = [
  "HTTPS",
  "SERVER_PORT",
  "REQUEST_SCHEME",
  "HTTP:X-Forwarded-SSL",
  "HTTP:X-Forwarded-Port",
  "HTTP:CF-Visitor",
  "HTTP:CloudFront-Forwarded-Proto",
];

/**
 * Makes the rules that Apache had for a site right for its new place. Many of them send visitors to HTTPS or to one domain,
 * and would do it for ever, or lead people to the live site.
 */
export function adaptHtaccess(rules: string, { oldFolder, oldDomain, newDomain }: Move): string {
  const escape = (text: string) => text.replace(/[.+*()]/g, "\\$&");
  const signs = new RegExp(`%\\{(?:${secureSigns.join("|")})\\}(\\s+)(\\S+)`, "g");
  const adapted = rules
    // The router speaks HTTP with the site's own server, so there only the environment tells how they came.
    .replace(signs, (_, space: string, wanted: string) => {
      const isWanted = /on|443|https/i.test(wanted) !== wanted.startsWith("!");
      return `%{ENV:HTTPS}${space}${isWanted ? "=on" : "!=on"}`;
    })
    .replaceAll(oldDomain + oldFolder, newDomain)
    .replaceAll(oldDomain, newDomain)
    .replaceAll(escape(oldDomain), escape(newDomain))
    .replace(new RegExp(`(?<=\\s)${escape(oldFolder)}(?=/)`, "g"), "")
    // Who opens the site's own port has not come through the router, and stays there.
    .replace(
      /^(?:[ \t]*RewriteCond .*\n)*[ \t]*RewriteRule\s+\S+\s+"?https?:\/\//gim,
      (redirection) => `RewriteCond %{HTTP:X-Forwarded-Proto} .\n${redirection}`,
    );
  // The new domain most often has no "www." in front of it, and WordPress would send people back.
  return newDomain.startsWith("www.") ? adapted : adapted.replace(/(%\{HTTP_HOST\}\s+)!\^?www\S*/g, "$1!.");
}

import { EOL } from "node:os";

const start = "## Orvel - Start ##";
const end = "## Orvel - End ##";

/** The product has had other names, under which its blocks may still stand in the file. */
const blocks = [
  ["## Quillmark Start ##", "## Quillmark End ##"],
  ["## Orvel by Tarnwell - Start ##", "## Orvel by Tarnwell - End ##"],
  [start, end],
] as const;
const ownLines = /^.*(?:#Quillmark|#QM Site|#Orvel Site).*$/gm;

/** The lines that lead a browser to this machine. */
export function createHostsLines(domains: string[]): string[] {
  return domains.flatMap((domain) => ["::1", "127.0.0.1"].map((address) => `${address} ${domain} #Orvel Site`));
}

function createBlock(domains: string[], lineBreak: string): string {
  return [start, ...createHostsLines(domains), end].join(lineBreak);
}

/** Whether the text holds exactly what these domains need. */
export function hasHostsBlock(text: string, domains: string[]): boolean {
  if (domains.length === 0) return removeOwnLines(text) === text;
  return text.replaceAll("\r", "").includes(createBlock(domains, "\n"));
}

/** Moves the block to the end of the text, or takes it away when there are no domains. */
export function replaceHostsBlock(text: string, domains: string[]): string {
  // The last line keeps its blanks: it belongs to the user.
  const rest = removeOwnLines(text).replace(/(?:\r?\n[ \t]*)+$/, "");
  const lines = domains.length > 0 ? [rest, "", createBlock(domains, EOL)] : [rest];
  // With a line break at the end, what people append to the file stands on a line of its own.
  return [...lines, ""].join(EOL);
}

function removeOwnLines(text: string): string {
  let rest = text.replace(ownLines, "");
  for (const [first, last] of blocks) {
    // Each block by itself, since lines between two of them belong to the user.
    rest = rest.replace(new RegExp(`${first}(?:(?!${first})[^])*?${last}`, "g"), "");
    rest = rest.replaceAll(first, "").replaceAll(last, "");
  }
  return rest;
}

/** Whether lines of the text lead both names of the domain to this machine. */
export function hasHostsLines(text: string, domain: string): boolean {
  const entries = new Set(
    text.split(/\r?\n/).flatMap((line) => {
      const [address, ...names] = line.replace(/#.*/, "").trim().toLowerCase().split(/\s+/);
      return names.map((name) => `${address} ${name}`);
    }),
  );
  const names = [domain, `www.${domain.replace(/^www\./, "")}`];
  return names.every((name) =>
    ["::1", "127.0.0.1"].every((address) => entries.has(`${address} ${name.toLowerCase()}`)),
  );
}

/*
 * Writes the results and failures of commands to the terminal. Results go to standard output and
 * errors to standard error, so a script can read one without the other. For a result, the caller
 * hands its data and a printer to `printCommandOutput`, which picks JSON or the printer. Printers
 * of a site's details build a list of label and value pairs, and `printFields` aligns these into
 * columns.
 */
import type { CliBulkResult, CliNewSite, CliSite, CliSiteDetail } from "../shared/cli/records.ts";
import { siteStatusText } from "../shared/helpers/siteStatusText.ts";
import { CliCommandError } from "./errors.ts";

/**
 * The value may be undefined. `printFields` then prints the label with nothing after it.
 */
type Field = [label: string, value: string | undefined];

export function printLine(line: string): void {
  process.stdout.write(`${line}\n`);
}

export function printErrorLine(line: string): void {
  process.stderr.write(`${line}\n`);
}

/** Prints one line of JSON for scripts, or calls `print` for people. */
export function printCommandOutput<Data>(data: Data, isJson: boolean | undefined, print: (data: Data) => void): void {
  if (isJson) printLine(JSON.stringify(data));
  else print(data);
}

/**
 * Anything can be thrown, so a value that isn't an `Error` is turned into a string. `details`
 * exists only for a `CliCommandError`; when undefined, `JSON.stringify` leaves the key out.
 */
export function printCommandError(error: unknown, isJson: boolean | undefined, prefix: string): void {
  const message = error instanceof Error ? error.message : String(error);
  const details = error instanceof CliCommandError ? error.details : undefined;
  if (isJson) {
    printErrorLine(JSON.stringify({ error: message, details }));
    return;
  }
  // With `available` set to `["a", "b"]`, the message ends in " Available: a, b". A missing or
  // empty list adds nothing.
  const available = details?.available?.length ? ` Available: ${details.available.join(", ")}` : "";
  printErrorLine(`${prefix}: ${message}${available}`);
}

export function printSitesTable(sites: CliSite[]): void {
  if (sites.length === 0) {
    printLine("No sites found.");
    return;
  }
  const rows = [["NAME", "STATUS", "DOMAIN"], ...sites.map(({ name, status, domain }) => [name, status, domain])];
  // The header is among the rows, so a column is at least as wide as its title: names "a" and
  // "blog" give a width of 4. The last column needs no width, as nothing follows it.
  const widthOf = (column: number) => Math.max(...rows.map((row) => row[column]?.length ?? 0));
  const [nameWidth, statusWidth] = [widthOf(0), widthOf(1)];
  for (const [name = "", status = "", domain = ""] of rows) {
    printLine(`${name.padEnd(nameWidth)}  ${status.padEnd(statusWidth)}  ${domain}`);
  }
}

export function printSitesTableFull(sites: CliSiteDetail[]): void {
  // No return is needed here, since the loop below does nothing for an empty list.
  if (sites.length === 0) printLine("No sites found.");
  for (const site of sites) {
    printLine(`${site.name}  (${site.status})`);
    const fields: Field[] = [
      ["ID", site.id],
      ["Domain", site.domain],
      ["URL", site.url],
      ["Admin URL", site.adminUrl],
      ["Path", site.path],
      ["Multisite", site.multiSite],
      ["Services", summarise(site.services)],
      ["Web root", site.paths.webRoot],
      ["Logs", site.paths.logs],
    ];
    // The longest labels take 10 characters with their colon, so 11 leaves one space before the
    // value.
    printFields(fields, 11, "  ");
    printLine("");
  }
}

export function printSiteInfo({ name, id, status, domain, path, url }: CliSite): void {
  const fields: Field[] = [
    ["Name", name],
    ["ID", id],
    ["Status", status],
    ["Domain", domain],
    ["Path", path],
  ];
  // A site without a URL gets no URL row at all, rather than an empty one.
  printFields(url ? [...fields, ["URL", url]] : fields, 8);
}

export function printSiteInfoFull(site: CliSiteDetail): void {
  const fields: Field[] = [
    ["Name", site.name],
    ["ID", site.id],
    ["Status", site.status],
    ["Domain", site.domain],
    ["URL", site.url],
    ["Admin URL", site.adminUrl],
    ["Path", site.path],
    ["Multisite", site.multiSite],
    ["Protocol", site.protocol],
    ["Services", summarise(site.services)],
    ["Web root", site.paths.webRoot],
    ["App dir", site.paths.app],
    ["Logs", site.paths.logs],
    ["Run data", site.paths.runData],
    ["Conf", site.paths.conf],
    ["SQL", site.paths.sql],
  ];
  printFields(fields, 13);
}

export function printNewSite({ name, id, status, domain, url }: CliNewSite): void {
  const fields: Field[] = [
    ["Name", name],
    ["ID", id],
    ["Status", status],
    ["Domain", domain],
    ["URL", url],
  ];
  printFields(fields, 8);
}

/** Skipped sites with `restStatus` needed no change. The others are busy with something else. */
export function printBulkResults(results: CliBulkResult[], restStatus: "running" | "halted"): void {
  if (results.length === 0) printLine("No sites found.");
  const nothingToDo = restStatus === "running" ? "already running" : "already stopped";
  // A result without a status counts as being at rest already, so a skipped site reads as "already
  // running" or "already stopped".
  for (const { name, action, detour, status = restStatus } of results) {
    if (action === "started") printLine(`Started site: ${name}${detour ? ` (${detour})` : ""}`);
    else if (action === "stopped") printLine(`Stopped site: ${name}`);
    else printLine(`Skipped site: ${name} (${status === restStatus ? nothingToDo : siteStatusText(status)})`);
  }
}

function printFields(fields: Field[], labelWidth: number, indent = ""): void {
  for (const [label, value = ""] of fields) printLine(`${indent}${`${label}:`.padEnd(labelWidth)}${value}`);
}

/**
 * Services named nginx 1.2 and php 8.1 become "nginx-1.2, php-8.1". The keys of the record aren't
 * shown.
 */
function summarise(services: CliSiteDetail["services"]): string {
  return Object.values(services)
    .map(({ name, version }) => `${name}-${version}`)
    .join(", ");
}

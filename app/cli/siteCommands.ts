/*
 * Carries out the commands that list, show, create, start and stop sites. Listing and showing read
 * through `getSites` and `getSite`, which can do without the application. Commands that alter
 * sites go through `showProgress`, which runs the request in `runWithAutoLaunch` with an indicator
 * around it. Failures are caught here and become a printed message and exit status 1, so callers
 * need only pass the status on.
 */
import type { CliBulkResult, CliNewSite, CliSiteDetail, CliStartedSite, NewSiteFlags } from "../shared/cli/records.ts";
import { runWithAutoLaunch } from "./autoLaunch.ts";
import { sendCommand } from "./ipcClient.ts";
import {
  printBulkResults,
  printCommandError,
  printCommandOutput,
  printErrorLine,
  printLine,
  printNewSite,
  printSiteInfo,
  printSiteInfoFull,
  printSitesTable,
  printSitesTableFull,
} from "./output.ts";
import { getSite, getSites, type ReadOptions } from "./readSites.ts";
import { resolveProgressMode, startProgress, stopProgress } from "./spinner.ts";

// Each command prints its result or its failure, and returns the exit status.

interface ProgressOptions {
  progress?: boolean;
}

export async function listSites(options: ReadOptions): Promise<number> {
  try {
    const sites = await getSites(options);
    // The cast holds because the same `full` option chose the kind of record in `getSites`.
    printCommandOutput(sites, options.json, (data) =>
      options.full ? printSitesTableFull(data as CliSiteDetail[]) : printSitesTable(data),
    );
    return 0;
  } catch (error) {
    printCommandError(error, options.json, "Error listing sites");
    return 1;
  }
}

export async function showSiteInfo(site: string, options: ReadOptions): Promise<number> {
  // The parser gives an empty string when no site was named, so this stops before any request is
  // sent.
  if (!site) {
    printErrorLine("Error: Site name is required");
    printLine("Usage: orvelwp info <site>");
    return 1;
  }
  try {
    const found = await getSite(site, options);
    printCommandOutput(found, options.json, (data) =>
      options.full ? printSiteInfoFull(data as CliSiteDetail) : printSiteInfo(data),
    );
    return 0;
  } catch (error) {
    printCommandError(error, options.json, "Error getting site info");
    return 1;
  }
}

export async function createSite(
  site: string,
  flags: Partial<NewSiteFlags>,
  options: ProgressOptions & { json?: boolean },
): Promise<number> {
  // Drops flags that are undefined, false or empty, so that just those with a value are sent.
  const given = Object.fromEntries(Object.entries(flags).filter(([, value]) => value));
  try {
    // Thrown inside the `try`, so that it is printed like other failures, as JSON too if that was
    // asked for.
    if (!site) throw new Error("A site name is required.");
    const created = await showProgress(`Creating site: ${site}...`, options, () =>
      sendCommand("new", [site], Object.keys(given).length > 0 ? given : undefined),
    );
    printCommandOutput(created as CliNewSite, options.json, printNewSite);
    return 0;
  } catch (error) {
    printCommandError(error, options.json, "Error creating site");
    return 1;
  }
}

export function startSite(site: string, options: ProgressOptions): Promise<number> {
  // `change` supplies the progress, the error message and the exit status; the callback only words
  // the success.
  return change(
    { cmd: "start", args: [site], label: `Starting site: ${site}...`, failure: "Error starting site" },
    options,
    (result) => {
      // `detour` is an address at which the site answers while its own domain doesn't lead there.
      const { detour } = result as CliStartedSite;
      printLine(`Site "${site}" has started.`);
      if (detour) printLine(`Its domain does not lead to it yet. It answers at ${detour}`);
    },
  );
}

export function stopSite(site: string, options: ProgressOptions): Promise<number> {
  return change(
    { cmd: "stop", args: [site], label: `Stopping site: ${site}...`, failure: "Error stopping site" },
    options,
    () => printLine(`Site "${site}" has stopped.`),
  );
}

export function startAllSites(options: ProgressOptions): Promise<number> {
  return change(
    { cmd: "start-all", label: "Starting all sites...", failure: "Error starting sites" },
    options,
    (results) => printBulkResults(results as CliBulkResult[], "running"),
  );
}

export function stopAllSites(options: ProgressOptions): Promise<number> {
  return change(
    { cmd: "stop-all", label: "Stopping all sites...", failure: "Error stopping sites" },
    options,
    (results) => printBulkResults(results as CliBulkResult[], "halted"),
  );
}

/**
 * What differs between the commands that go through `change`. `label` is shown while the command
 * runs, and `failure` precedes the error message. Commands for all sites leave `args` out.
 */
interface Change {
  cmd: string;
  args?: string[];
  label: string;
  failure: string;
}

async function change(
  { cmd, args, label, failure }: Change,
  options: ProgressOptions,
  print: (result: unknown) => void,
): Promise<number> {
  try {
    // `print` runs once `showProgress` has settled, so its lines don't mix with the indicator. An
    // error thrown while printing is also reported as a failure.
    print(await showProgress(label, { progress: options.progress }, () => sendCommand(cmd, args)));
    return 0;
  } catch (error) {
    printErrorLine(`${failure}: ${(error as Error).message}`);
    return 1;
  }
}

/** Removes the indicator before anything else is printed. */
async function showProgress<Result>(
  label: string,
  options: Parameters<typeof resolveProgressMode>[0],
  operation: () => Promise<Result>,
): Promise<Result> {
  // The indicator starts before the launch wrapper, so the wait for a launch is covered as well.
  // `finally` clears it on failure too, before the caller prints the error.
  startProgress(label, resolveProgressMode(options));
  try {
    return await runWithAutoLaunch(operation);
  } finally {
    stopProgress();
  }
}

import { mkdir } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { Site } from "../../../shared/models/Site.ts";
import { waitForStrayProcesses } from "../siteProcesses/strayProcesses/strayProcesses.ts";
import { turnToSpawn } from "../../../node/turnToSpawn.ts";
import { Process } from "../../platform/processes/Process.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "configTemplates" | "siteDatabase" | "vuzererorServices">;

/**
 * Runs the database of a stopped site while `task` is at work. Windows, add-ons and visitors don't notice. Fails when it
 * does not come up.
 */
export async function runOnlyDatabase(
  services: Collaborators,
  site: Site,
  task: () => Promise<unknown>,
): Promise<void> {
  const { configTemplates, siteDatabase, vuzererorServices } = services;
  const database = vuzererorServices.getSiteServiceByRole(site, "db");
  if (!database) throw new Error("The programs of its database are missing.");
  // Two servers on the same data would spoil it.
  await waitForStrayProcesses();
  await configTemplates.compileServiceConfigs(site);
  for (const folder of [database.logsPath, database.runPath]) await mkdir(folder, { recursive: true });
  await turnToSpawn();
  // Another program may have taken the port of a site that has not run for long.
  const moreArgs = database.socket ? ["--skip-networking"] : [];
  const processes = database
    .start()
    .map(
      ({ args = [], ...options }) => new Process({ ...options, args: [...args, ...moreArgs], autoRestartMaxTries: 1 }),
    );
  try {
    await waitForAnswer(siteDatabase.waitForDB(site), processes);
    await task();
  } finally {
    await Promise.all(processes.map((process) => process.stop()));
  }
}

async function waitForAnswer(answer: Promise<boolean>, processes: Process[]): Promise<void> {
  let isUp: boolean | undefined;
  const hasAnswered = answer.then((result) => (isUp = result));
  do await Promise.race([hasAnswered, delay(50)]);
  while (isUp === undefined && !processes.some(({ errored }) => errored));
  if (!isUp) throw new Error("Its database does not start.");
}

import { basename, dirname } from "node:path";
import { orvelLogger } from "../../node/orvelLogger.ts";
import type { DesktopShell } from "../../shell/shell.ts";

const logger = orvelLogger.child({ thread: "main", class: "UserData" });

/** They hold nothing of the user, and the application makes them anew by itself. */
const ownRecords = [
  "cached-avatar-images",
  "cli-connection-info",
  "graphql-connection-info",
  "machine-info",
  "migrations",
  "running-addon",
  "site-statuses",
  "wordpress-info",
];

/** Tells people which records of theirs were set aside, and where the damaged files are now. */
export function tellDamagedRecords({ dialogs }: Pick<DesktopShell, "dialogs">, keptPaths: string[]): void {
  if (keptPaths.length === 0) return;
  logger.error("Damaged records were set aside.", { files: keptPaths.map((path) => basename(path)) });
  const sites = keptPaths.find((path) => basename(path).startsWith("sites.json."));
  if (sites) dialogs.showErrorBox("The list of your sites could not be read", describeWayBack(sites));
  const settings = keptPaths
    .filter((path) => path !== sites)
    .map((path) => basename(path))
    .filter((name) => !ownRecords.some((record) => name.startsWith(`${record}.json.`)));
  if (settings.length === 0) return;
  dialogs.showErrorBox(
    "Some settings could not be read",
    `Orvel goes on without them. The damaged files are kept in its settings folder as:\n\n${settings.join("\n")}`,
  );
}

function describeWayBack(path: string): string {
  return [
    "Your sites are still there, with all their files and databases. Only the list of them is damaged.",
    `To get them back, quit Orvel, correct ${basename(path)} in the folder ${dirname(path)}, and name it sites.json again.`,
    "If nothing is left in it, pack the folder of each site into a zip archive and drop that on Orvel's window. The site comes back with its database as it was when it last stopped.",
  ].join("\n\n");
}

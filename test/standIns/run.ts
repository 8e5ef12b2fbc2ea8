// Stands in for all outside services, so that people can try the application by hand: `npm run stand-ins`.
import { join } from "node:path";
import { create } from "tar";
import { addWordPress } from "./hostedWordPress.ts";
import { startStandIns } from "./startStandIns.ts";

const ended = new Promise((resolve) => {
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.once(signal, resolve);
});
await using outside = await startStandIns(
  "addonsCatalogue",
  "dropbox",
  "googleDrive",
  "hosting",
  "hub",
  "identity",
  "olderHosting",
  "releases",
  "servicePackages",
  "supportFeeds",
  "transferExclusions",
);
const { addonsCatalogue, environment, hosting, olderHosting } = outside;

const installs = hosting.content.installs.map(({ name }) => hosting.gateway.getPublicPath(name));
const sites = [...olderHosting.sites.keys()].map((path) => olderHosting.getPlace(path).publicPath);
await addWordPress([...installs, ...sites]);

const notebook = join(import.meta.dirname, "..", "addons", "notebook");
const archive = join(addonsCatalogue.folder, "notebook.tgz");
await create({ cwd: notebook, file: archive, gzip: true, prefix: "package" }, ["."]);
addonsCatalogue.addAddon("Notebook", "1.0.0", { npmPackageName: "@maker/notebook" });
addonsCatalogue.offerPackage("notebook", archive);

const settings = { ...environment, PATH: `${hosting.gateway.clientFolder}:$PATH` };
const variables = Object.entries(settings).map(([name, value]) => `${name}="${value}"`);
console.log(`Start the application in another terminal:\n\n${variables.join(" \\\n")} \\\nnpm start\n`);
console.log("It reaches nothing else outside. The services end with Ctrl+C, and forget everything.");
await ended;

import type { SitesFloor } from "../../SitesFloor.ts";

// A test loads this into the application, and asks by a signal for a change of its site that never ends.

process.on("SIGUSR2", () => void emptyDatabase());

async function emptyDatabase(): Promise<void> {
  const { getServiceContainer } = await import("../../../platform/serviceContainer/getServiceContainer.ts");
  const { siteChanges, siteData, siteDatabase } = getServiceContainer<SitesFloor>().services;
  const [site] = Object.values(siteData.getSites());
  const { webRoot } = site!.paths;
  await siteChanges.run(site!, { title: "Uh-oh!", edits: webRoot, database: true, oldFiles: "delete" }, async () => {
    await siteDatabase.runQuery(site!, "DROP DATABASE local; CREATE DATABASE local");
    process.stdout.write("The database is empty.\n");
    await new Promise(() => {});
  });
}

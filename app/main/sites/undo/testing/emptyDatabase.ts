import type * as Application from "../../../../api/main.ts";

// A test loads this into the application, and asks by a signal for a change of its site that never ends.

process.on("SIGUSR2", () => void emptyDatabase());

async function emptyDatabase(): Promise<void> {
  // By this name it gets the application's own modules, as add-ons do.
  const name = "@gettarnwell/orvel/main";
  const { getServiceContainer } = (await import(name)) as typeof Application;
  const { siteChanges, siteData, siteDatabase } = getServiceContainer().services;
  const [site] = Object.values(siteData.getSites());
  const { webRoot } = site!.paths;
  await siteChanges.run(site!, { title: "Uh-oh!", edits: webRoot, database: true, oldFiles: "delete" }, async () => {
    await siteDatabase.runQuery(site!, "DROP DATABASE local; CREATE DATABASE local");
    process.stdout.write("The database is empty.\n");
    await new Promise(() => {});
  });
}

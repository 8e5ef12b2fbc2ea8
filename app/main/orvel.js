// Starts the application as the set-up has built it: hundreds of single modules would hold up the first window and take
// more memory. If the sources have changed since, they run themselves.

let entry = "../../build/main/main.js";
// Who has just run the set-up spares the start this look at all sources. What starts the application later may not.
if (process.env.ORVEL_IS_BUILT !== "1") {
  const { builds, isUpToDate } = await import("../../scripts/builds.mjs");
  if (!isUpToDate(builds["main process"])) entry = "./main.ts";
}
delete process.env.ORVEL_IS_BUILT;

// Errors name the sources.
process.setSourceMapsEnabled(true);
await import(entry);

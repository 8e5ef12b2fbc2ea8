import { addons } from "./addons.ts";
import { backups } from "./backups.ts";
import { cli } from "./cli.ts";
import { cloneSite } from "./cloneSite.ts";
import { download } from "./download.ts";
import { exportSite } from "./exportSite.ts";
import { firstWindow } from "./firstWindow.ts";
import { idleMemory } from "./idleMemory.ts";
import { importSite } from "./importSite.ts";
import { importSQL } from "./importSQL.ts";
import { liveLink } from "./liveLink.ts";
import { newSite } from "./newSite.ts";
import { registry } from "./registry.ts";
import { router } from "./router.ts";
import { sites } from "./sites.ts";
import { transfers } from "./transfers.ts";

// `npm run bench` runs all measurements, `npm run bench -- window` only those with this word in their name.
const measurements = [
  firstWindow,
  addons,
  idleMemory,
  ...download,
  ...registry,
  ...sites,
  ...router,
  newSite,
  liveLink,
  cloneSite,
  ...exportSite,
  ...importSite,
  ...importSQL,
  ...backups,
  ...transfers,
  ...cli,
];
const word = process.argv[2]?.toLowerCase() ?? "";

for (const measurement of measurements.filter(({ name }) => name.toLowerCase().includes(word))) {
  const { name, unit, limit, largestDifference = Infinity } = measurement;
  const { ours, bare } = await measurement.measure();
  const ratio = ours / bare;
  const isGood = ratio <= limit && ours - bare <= largestDifference;
  const limits = largestDifference === Infinity ? limit : `${limit}, and ${largestDifference} ${unit} more`;
  console.log(
    `${name}: ${ratio.toFixed(2)} (at most ${limits}) ${isGood ? "good" : "TOO MUCH"} – ${Math.round(ours)} ${unit} against ${Math.round(bare)} ${unit}`,
  );
  if (!isGood) process.exitCode = 1;
}

/*
 * Measures what twenty enabled add-ons add to the time that `startOrvel` reports. It writes one
 * home folder with the add-ons and one without, starts the application from them by turns on a
 * shared virtual display, and returns the median of each side.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startDisplay } from "../app/shell/testing/startDisplay.ts";
import { startOrvel } from "./firstWindow.ts";
import { compareByTurns, type Measurement } from "./Measurement.ts";

/**
 * `compareByTurns` adds a turn that doesn't count, so each home is started six times.
 */
const runs = 5;

/** Does what most add-ons do when they start, and nothing that takes long. */
const main = `module.exports = class { constructor({ hooks }) { hooks.addAction("siteStarted", () => {}); } };`;
/**
 * `__dirname` differs between the add-ons, so each registers a route of its own.
 */
const renderer = `
  const { createElement } = require("react");
  const { Route } = require("react-router-dom");
  module.exports = class {
    constructor({ hooks }) {
      hooks.addContent("routes[main]", () => createElement(Route, { path: "/main/" + __dirname, render: () => null }));
      hooks.addFilter("siteInfoMoreMenu", (items) => items);
    }
  };`;

async function createHome(addonCount: number): Promise<string> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  const names = Array.from({ length: addonCount }, (_, index) => `addon-${index}`);
  for (const name of names) {
    const folder = join(home, "Orvel", "addons", name);
    await mkdir(folder, { recursive: true });
    const manifest = { name, productName: name, version: "1.0.0", main: "main.js", renderer: "renderer.js" };
    await writeFile(join(folder, "package.json"), JSON.stringify(manifest));
    await writeFile(join(folder, "main.js"), main);
    await writeFile(join(folder, "renderer.js"), renderer);
  }
  // Without add-ons the loop has created no folders, and writing `enabled-addons.json` would fail.
  await mkdir(join(home, "Orvel"), { recursive: true });
  // Two add-ons give `{"addon-0":true,"addon-1":true}`, none give `{}`.
  const enabled = Object.fromEntries(names.map((name) => [name, true]));
  await writeFile(join(home, "Orvel", "enabled-addons.json"), JSON.stringify(enabled));
  return home;
}

export const addons: Measurement = {
  name: "First window with twenty add-ons, against none",
  unit: "ms",
  limit: 1.1,
  async measure() {
    const display = await startDisplay();
    const homes = await Promise.all([createHome(20), createHome(0)]);
    // Twenty add-ons count as `ours`: if the bare start takes 1000 ms, the limit allows 1100.
    const times = await compareByTurns(
      runs,
      () => startOrvel(homes[0], display.name),
      () => startOrvel(homes[1], display.name),
    );
    display.end();
    for (const home of homes) await rm(home, { recursive: true, force: true, maxRetries: 5 });
    return times;
  },
};

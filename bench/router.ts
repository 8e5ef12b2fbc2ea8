import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { Pool } from "undici";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { askOrvel } from "../test/support/askOrvel.ts";
import { createSite } from "../test/support/createSite.ts";
import { findFreePorts } from "../test/support/findFreePorts.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, median, type Measurement } from "./Measurement.ts";

const connections = 32;

const pages = {
  "style.css": "x".repeat(10_000),
  /** Takes about as long as a page of WordPress. */
  "page.php": `<?php
    $database = new mysqli("localhost", "root", "vkqz", "local");
    for ($i = 0; $i < 50; $i++) $database->query("SELECT $i")->fetch_row();
    for ($i = 0; $i < 20000; $i++) $text = md5($text ?? "");
    echo str_repeat("<p>$text</p>", 1000);`,
};

async function startSite() {
  const [http, https] = await findFreePorts(2);
  const environment = { ORVELWP_LOG_LEVEL: "warn", ORVEL_ROUTER_PORTS: `${http},${https}` };
  const orvel = await Orvel.start({ environment });
  await orvel.nextWindow();
  await createSite(orvel, "shop", pages);
  const query = `mutation { startSite(id: "shop") { id } }`;
  await askOrvel(orvel, query);
  const { site } = await askOrvel<{ site: { httpPort: number } }>(orvel, `{ site(id: "shop") { httpPort } }`);
  return { orvel, routerPort: http!, sitePort: site.httpPort };
}

/** Measures a number of requests over several connections at once. */
async function load(port: number, path: string, count: number): Promise<number> {
  const pool = new Pool(`http://127.0.0.1:${port}`, { connections });
  let left = count;
  const startMs = performance.now();
  await Promise.all(
    Array.from({ length: connections }, async () => {
      while (left-- > 0) {
        const { statusCode, body } = await pool.request({ method: "GET", path, headers: { host: "shop.local" } });
        if (statusCode !== 200) throw new Error(`The answer was ${statusCode}.`);
        await body.dump();
      }
    }),
  );
  const tookMs = performance.now() - startMs;
  await pool.close();
  return tookMs;
}

function throughRouter(name: string, path: string, count: number, limit: number): Measurement {
  return {
    name: `${name} through the router, against the same from the site's own web server`,
    unit: "ms",
    limit,
    async measure() {
      const { orvel, routerPort, sitePort } = await startSite();
      await using _ = orvel;
      return await compareByTurns(
        25,
        () => load(routerPort, path, count),
        () => load(sitePort, path, count),
      );
    },
  };
}

const restart: Measurement = {
  name: "Restart of the router with 200 sites and nothing new, against the second it may take",
  unit: "ms",
  limit: 1,
  async measure() {
    const { orvel } = await startSite();
    await using _ = orvel;
    const registryPath = join(orvel.userDataPath, "sites.json");
    const sites = JSON.parse(readFileSync(registryPath, "utf8")) as Record<string, SiteJSON>;
    for (let index = 1; index < 200; index++) {
      sites[`s${index}`] = { ...sites.shop!, id: `s${index}`, domain: `site-${index}.local` };
    }
    writeFileSync(registryPath, JSON.stringify(sites));
    // With no site to restart, this only restarts the router.
    const restartRouter = () => askOrvel(orvel, "mutation { restartSites(ids: []) { id } }");
    await restartRouter();
    const times: number[] = [];
    for (let turn = 0; turn < 10; turn++) {
      const startMs = performance.now();
      await restartRouter();
      times.push(performance.now() - startMs);
    }
    return { ours: median(times), bare: 1000 };
  },
};

export const router = [
  throughRouter("3000 small files", "/style.css", 3000, 1.18),
  throughRouter("200 pages", "/page.php", 200, 1.1),
  restart,
];

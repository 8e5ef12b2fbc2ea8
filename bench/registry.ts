import { once } from "node:events";
import { copyFileSync, mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { orvelLogger } from "../app/node/orvelLogger.ts";
import { UserData } from "../app/main/platform/app/UserData.ts";
import { GraphQLService } from "../app/main/platform/graphql/GraphQLService.ts";
import { SiteDataService } from "../app/main/sites/registry/SiteDataService.ts";
import { connectBroadcast, sendIPCEvent } from "../app/shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../app/shared/logging.ts";
import { processContext } from "../app/shared/processContext.ts";
import type { SiteJSON } from "../app/shared/types/SiteJSON.ts";
import { compareByTurns, timed, type Measurement } from "./Measurement.ts";

/** Hides the address that the server logs at each start. */
const quietLogger: Logger = { ...orvelLogger, verbose: () => undefined, child: () => quietLogger };

const siteCount = 500;
const runs = 100;

function createSite(index: number): SiteJSON {
  const port = 10_000 + index * 5;
  return {
    id: `site-${index}`,
    name: `Client ${index}`,
    path: `~/Orvel Sites/client-${index}`,
    domain: `client-${index}.local`,
    orvelVersion: "9.2.9",
    mysql: { database: "local", user: "root", password: "root" },
    environment: "preferred",
    workspace: null,
    multiSite: "",
    xdebugEnabled: false,
    hostConnections: [{ hostId: "vel", userId: "me", accountId: "account", remoteSiteId: `remote-${index}` }],
    ports: {},
    services: {
      php: { name: "php", version: "8.2.29", type: "vuzereror", role: "php", ports: { cgi: [port] } },
      mysql: { name: "mysql", version: "8.4.0", type: "vuzereror", role: "db", ports: { MYSQL: [port + 1] } },
      nginx: { name: "nginx", version: "1.26.1", type: "vuzereror", role: "http", ports: { HTTP: [port + 2] } },
      mailpit: { name: "mailpit", version: "1.24.1", type: "vuzereror", ports: { WEB: [port + 3], SMTP: [port + 4] } },
    },
  };
}

/** A site registry in its own folder, with everything that its events need. */
class Registry {
  readonly folder = mkdtempSync(join(tmpdir(), "orvel-"));
  readonly path = join(this.folder, "sites.json");
  readonly graphql = new GraphQLService({ orvelLogger: quietLogger, userData: UserData });
  readonly siteData = new SiteDataService({ orvelLogger, userData: UserData, sendIPCEvent, graphql: this.graphql });

  constructor() {
    processContext.shellPaths = { appPath: this.folder, resourcesPath: this.folder, userDataPath: this.folder };
    processContext.homePath = this.folder;
    connectBroadcast({ toWindow: () => undefined, toMainProcess: () => undefined });
    const sites = Array.from({ length: siteCount }, (_, index) => createSite(index));
    UserData.set("sites", Object.fromEntries(sites.map((site) => [site.id, site])));
    this.siteData.listen();
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.graphql.onDestroy();
    rmSync(this.folder, { recursive: true });
  }
}

const compare = (ours: () => unknown, bare: () => unknown) =>
  compareByTurns(
    runs,
    () => timed(ours),
    () => timed(bare),
  );

const readSites: Measurement = {
  name: `Read ${siteCount} sites, against parsing their file`,
  unit: "ms",
  limit: 1,
  async measure() {
    await using registry = new Registry();
    const { siteData, path } = registry;
    return await compare(
      () => siteData.getSites(),
      () => JSON.parse(readFileSync(path, "utf8")) as unknown,
    );
  },
};

const updateSite: Measurement = {
  name: `Change one of ${siteCount} sites and tell the window, against changing the file alone`,
  unit: "ms",
  limit: 2.5,
  async measure() {
    await using registry = new Registry();
    const { siteData } = registry;
    const path = join(registry.folder, "bare.json");
    copyFileSync(registry.path, path);
    let run = 0;
    return await compare(
      () => siteData.updateSite("site-250", { name: `Ours ${run++}` }),
      () => {
        const sites = JSON.parse(readFileSync(path, "utf8")) as Record<string, SiteJSON>;
        sites["site-250"]!.name = `Bare ${run}`;
        writeFileSync(`${path}.new`, JSON.stringify(sites), { flush: true });
        renameSync(`${path}.new`, path);
      },
    );
  },
};

const query = `{ sites {
  id name path domain url host httpPort longPath multiSite orvelVersion xdebugEnabled
  services { name version type role ports } hostConnections { hostId userId remoteSiteId }
} }`;

const querySites: Measurement = {
  name: `Query ${siteCount} sites, against a server that has the answer ready`,
  unit: "ms",
  limit: 3,
  async measure() {
    await using registry = new Registry();
    await registry.graphql.start();
    const { url, authToken } = globalThis.graphqlConnectionInfo!;
    const ask = async (address: string) => {
      const headers = { authorization: `Bearer ${authToken}` };
      const response = await fetch(address, { method: "POST", headers, body: JSON.stringify({ query }) });
      return await response.text();
    };
    const answer = await ask(url);
    const server = createServer((_request, response) => response.end(answer)).listen(0, "127.0.0.1");
    await once(server, "listening");
    const { port } = server.address() as AddressInfo;
    const times = await compare(
      () => ask(url),
      () => ask(`http://127.0.0.1:${port}/`),
    );
    server.closeAllConnections();
    server.close();
    return times;
  },
};

export const registry = [readSites, updateSite, querySites];

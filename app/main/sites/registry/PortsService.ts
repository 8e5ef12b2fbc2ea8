import { createServer } from "node:net";
import { setImmediate, setTimeout as delay } from "node:timers/promises";
import { DEFAULT_PORT_BLACKLIST } from "../../../shared/constants/ports.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import type { SitesFloor } from "../SitesFloor.ts";

/** How many ports a service wants, by the names of its pools. */
type PoolRequest = Record<string, number>;
type Pools = Record<string, number[]>;

/** Gives a free port from `firstPort` upwards, and none twice. Ports that sites have are left out, except `ownPort`. */
type FindPort = (firstPort?: number, ownPort?: number) => Promise<number>;

const highestPort = 65_534;
/** A server that an earlier run has left on a site's port ends within this time, and the site keeps its port. */
const patienceMs = 1000;

/**
 * Hands out the ports on which the services of sites listen. A request has its turn from the search until its ports are
 * stored, so two sites never get the same one.
 */
export class PortsService {
  /** Applications that look for ports at the same moment find the same ones, so tests move it. */
  readonly #lowestPort = (process.env.NODE_ENV !== "production" && Number(process.env.ORVEL_FIRST_SITE_PORT)) || 10_000;
  readonly #siteData: SitesFloor["siteData"];
  readonly #lock = new KeyedLock({ maxHoldingMs: 3000 });

  constructor({ siteData }: Pick<SitesFloor, "siteData">) {
    this.#siteData = siteData;
  }

  /** Nobody keeps the port free, so it should be used at once. `specifiedPort` may be one that a site has. */
  getAvailablePort(blacklist: readonly number[] = [], specifiedPort?: number): Promise<number> {
    return this.#inTurn((findPort) => findPort(specifiedPort, specifiedPort), blacklist);
  }

  processPortPoolAllocationRequest(
    request: PoolRequest,
    blacklist: readonly number[],
  ): Promise<{ ports: Pools; blacklistedPorts: number[] }> {
    return this.#inTurn(async (findPort) => {
      const ports = await fillPools(request, findPort);
      return { ports, blacklistedPorts: [...blacklist, ...Object.values(ports).flat()] };
    }, blacklist);
  }

  /** Gives services of a site new ports in place of all that they have, and stores them. */
  allocatePorts(site: Site, requests: Record<string, PoolRequest>): Promise<Site> {
    return this.#inTurn(async (findPort) => {
      for (const [name, request] of Object.entries(requests)) {
        site.services[name]!.ports = await fillPools(request, findPort);
      }
      this.#siteData.updateSite(site.id, { services: site.services });
      return site;
    });
  }

  /** The ports of all sites, running or not. */
  getAllocatedSitePorts(): number[] {
    return Object.values(this.#siteData.getSites()).flatMap((site) =>
      Object.values(site.services).flatMap(({ ports }) => Object.values(ports ?? {}).flat()),
    );
  }

  /**
   * To be called before a site starts: replaces the ports that another program or site has taken. When that changes the
   * address of the site, `domains` tells from what to what.
   */
  async checkAndReplaceUnavailablePorts(site: Site): Promise<{ site: Site; domains: { old: string; new: string } }> {
    await waitForHttpPorts(site);
    return await this.#inTurn(async (findPort, allocatedPorts) => {
      let domains = { old: "", new: "" };
      for (const { ports = {} } of Object.values(site.services)) {
        for (const [pool, [port]] of Object.entries(ports)) {
          const isShared = allocatedPorts.indexOf(port!) !== allocatedPorts.lastIndexOf(port!);
          const freePort = await findPort(port, isShared ? undefined : port);
          if (freePort === port) continue;
          ports[pool] = [freePort];
          // Behind the router the site keeps its address.
          if (pool === "HTTP" && port && globalThis.localhostRouting)
            domains = { old: `localhost:${port}`, new: `localhost:${freePort}` };
        }
      }
      this.#siteData.updateSite(site.id, { services: site.services });
      return { site, domains };
    });
  }

  #inTurn<Result>(
    task: (findPort: FindPort, allocatedPorts: number[]) => Promise<Result>,
    blacklist: readonly number[] = [],
  ): Promise<Result> {
    return this.#lock.run("port-lock", async (signal) => {
      // Between two sites that start, windows get their answers.
      await setImmediate();
      const allocatedPorts = this.getAllocatedSitePorts();
      const taken = new Set([...blacklist, ...allocatedPorts, ...DEFAULT_PORT_BLACKLIST]);
      const findPort: FindPort = async (firstPort = this.#lowestPort, ownPort) => {
        for (let port = firstPort; port <= highestPort; port++) {
          if (taken.has(port) && port !== ownPort) continue;
          const isFree = await canListen(port);
          // Its turn is over, so it must not store anything.
          signal.throwIfAborted();
          if (!isFree) continue;
          taken.add(port);
          return port;
        }
        throw new Error("Available port not found.");
      };
      return await task(findPort, allocatedPorts);
    });
  }
}

async function fillPools(request: PoolRequest, findPort: FindPort): Promise<Pools> {
  const pools: Pools = {};
  for (const [pool, count] of Object.entries(request)) {
    const ports: number[] = (pools[pool] = []);
    while (ports.length < count) ports.push(await findPort());
  }
  return pools;
}

async function waitForHttpPorts({ services }: Site): Promise<void> {
  const endMs = performance.now() + patienceMs;
  for (const { ports } of Object.values(services)) {
    const port = ports?.HTTP?.[0];
    while (port && !(await canListen(port)) && performance.now() < endMs) await delay(50);
  }
}

/** Sites listen on the first address; a browser that is sent to `localhost` may try the second one before it. */
async function canListen(port: number): Promise<boolean> {
  return (await canListenOn(port, "127.0.0.1")) && (await canListenOn(port, "::1"));
}

function canListenOn(port: number, host: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const server = createServer();
    server.once("error", (error: NodeJS.ErrnoException) => {
      const { code = "" } = error;
      // Windows keeps some ports for itself.
      if (["EADDRINUSE", "EACCES"].includes(code)) resolve(false);
      // Without such an address nobody else has the port there.
      else if (["EADDRNOTAVAIL", "EAFNOSUPPORT"].includes(code)) resolve(true);
      else reject(error);
    });
    server.listen({ port, host, exclusive: true }, () => server.close(() => resolve(true)));
  });
}

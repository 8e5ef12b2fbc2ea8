import { once } from "node:events";
import { readFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Logger } from "../../../shared/logging.ts";
import { get } from "../../../node/nodeHttp.ts";
import { execOutputs } from "../../../node/commands/execPromise.ts";
import { Process } from "../../platform/processes/Process.ts";
import { isPortConflict } from "./routerBanner.ts";
import { RouterPaths } from "./RouterPaths.ts";

export interface RouterConfiguration {
  nginxPath: string;
  /** On this port the server tells the fingerprint of the configuration that it goes by. */
  port: number;
  fingerprint: string;
}

interface Listeners {
  onTrouble: (standardError: string) => void;
  /** The trouble that the server had reported is over. */
  onRecovery: () => void;
}

/** From the first attempt until nginx is given up, or has read the certificates of very many sites. */
const patienceMs = 10_000;
/** For 100 ms after a change, the old workers of nginx still take visitors beside the new ones. */
const overlapMs = 200;

/** The one nginx that stands before all sites. */
export class RouterServer {
  readonly #listeners: Listeners;
  readonly #logger: Logger;
  #process: Process | undefined;
  #nginxPath: string | undefined;
  /** What nginx has said of a port that another program has. */
  #conflict = "";

  constructor(listeners: Listeners, logger: Logger) {
    this.#listeners = listeners;
    this.#logger = logger;
  }

  /**
   * Done when the server goes by the configuration, or when it is clear that it can't. What visitors are loading from a
   * running server goes on.
   */
  async use(configuration: RouterConfiguration): Promise<void> {
    const { port, fingerprint, nginxPath } = configuration;
    const isRunning = nginxPath === this.#nginxPath && (await this.#hasStarted());
    if (!isRunning) {
      await this.stop();
      await this.#start(configuration);
    } else if ((await readFingerprint(port)) !== fingerprint) {
      await this.#reload(configuration);
    }
  }

  async stop(): Promise<void> {
    await this.#process?.stop();
    this.#process = undefined;
  }

  async #start(configuration: RouterConfiguration): Promise<void> {
    const { onTrouble, onRecovery } = this.#listeners;
    const conflict = Promise.withResolvers<void>();
    this.#nginxPath = configuration.nginxPath;
    this.#conflict = "";
    this.#process = new Process({
      name: "nginx",
      binPath: configuration.nginxPath,
      args: getArguments(),
      cwd: RouterPaths.runPath,
      autoRestartTryTimeout: 6000,
      autoRestartMaxTries: 2,
      onError: onTrouble,
    });
    // It tries for seconds to get a taken port. Nobody should have to wait for that to learn of it.
    this.#process.childProcess?.stderr?.on("data", (chunk: Buffer) => {
      if (!isPortConflict(chunk.toString())) return;
      this.#conflict = chunk.toString();
      onTrouble(this.#conflict);
      conflict.resolve();
    });
    const isServing = this.#waitFor(configuration);
    void conflict.promise.then(async () => {
      if (!(await isServing)) return;
      this.#conflict = "";
      onRecovery();
    });
    await Promise.race([isServing, conflict.promise]);
  }

  /** When the server refuses the configuration, it goes on with the one that it has. */
  async #reload(configuration: RouterConfiguration): Promise<void> {
    // Windows has no such signal. There, nginx has to read all certificates a second time to send itself a message.
    if (process.platform !== "win32") this.#process?.childProcess?.kill("SIGHUP");
    else await execOutputs(configuration.nginxPath, [...getArguments(), "-s", "reload"]);
    await this.#waitFor(configuration, overlapMs);
  }

  async #hasStarted(): Promise<boolean> {
    const pid = this.#process?.childProcess?.pid;
    // The file may still be that of an earlier one.
    const started = await readFile(join(RouterPaths.runPath, "logs", "nginx.pid"), "utf8").catch(() => "");
    return pid !== undefined && pid === Number(started);
  }

  /** Done when all answers have come from the new configuration for some time. */
  async #waitFor({ port, fingerprint }: RouterConfiguration, steadyMs = 0): Promise<boolean> {
    const server = this.#process!;
    const endMs = performance.now() + patienceMs;
    let steadySinceMs = Infinity;
    while (server === this.#process && !server.errored && performance.now() < endMs) {
      const isNew = (await readFingerprint(port)) === fingerprint;
      steadySinceMs = isNew ? Math.min(steadySinceMs, performance.now()) : Infinity;
      if (performance.now() - steadySinceMs >= steadyMs) return true;
      await delay(10);
    }
    if (server === this.#process) {
      this.#logger.warn("The router does not answer.");
      // A process that has ended tells so by itself.
      if (!server.errored) this.#listeners.onTrouble(this.#conflict);
    }
    return false;
  }
}

function getArguments(): string[] {
  const path = (...parts: string[]) => join(...parts).replaceAll("\\", "/");
  return ["-c", path(RouterPaths.confPath, "nginx.conf"), "-p", path(RouterPaths.runPath)];
}

/** Undefined when nobody answers, or somebody else. */
async function readFingerprint(port: number): Promise<string | undefined> {
  try {
    // No site can have this name, not even one whose domain is an address.
    const headers = { host: "_" };
    const request = get({ host: "127.0.0.1", port, headers, agent: false, signal: AbortSignal.timeout(1000) });
    const [response] = (await once(request, "response")) as [IncomingMessage];
    response.destroy();
    return response.headers["orvel-router"] as string | undefined;
  } catch {
    return undefined;
  }
}

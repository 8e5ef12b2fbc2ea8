import { type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir } from "node:fs/promises";
import { release } from "node:os";
import { delimiter, join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { osPath } from "../../../node/osPath.ts";
import type { Services } from "../serviceContainer/Services.ts";
import { findResource } from "../../../node/findResource.ts";

export interface SshRequest {
  username: string;
  host: string;
  /** The path of a private key. */
  sshKey?: string;
  sshArgs?: string[];
  command?: string;
  /** A search path in its environment comes before the application's own, but behind the client that ships. */
  spawnOptions?: SpawnOptions;
}

/** Runs commands on other machines, as the host's key and the user's allow it. */
export class SshService {
  readonly #logger: Logger;
  readonly #end = new AbortController();

  constructor({ orvelLogger }: Pick<Services, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "SshService" });
  }

  /** As the client writes paths. */
  getDefaultKnownHostsPath(): string {
    return osPath.maybeConvertToCygwinPath(join(findSshFolder(), "known_hosts"), false);
  }

  /** Gives what the command prints. Fails when it ends with another code than 0, or the hosts don't trust each other. */
  async run(request: SshRequest): Promise<string> {
    // Without a place for the keys of new hosts, the client would connect all the same and never notice another key.
    await mkdir(findSshFolder(), { recursive: true, mode: 0o700 });
    const args = this.#listArguments(request);
    this.#logger.debug(`Running SSH with following args: ${args.map((arg) => `'${arg}'`).join(", ")}`);

    const { env, ...options } = request.spawnOptions ?? {};
    const PATH = [findClientFolder(), env?.PATH, process.env.PATH].filter(Boolean).join(delimiter);
    const client = spawn("ssh", args, {
      signal: this.#end.signal,
      windowsHide: true,
      ...options,
      env: { ...process.env, ...env, PATH },
      stdio: "pipe",
    });
    client.stdin!.end();
    let output = "";
    client.stdout!.setEncoding("utf8").on("data", (chunk: string) => {
      output += chunk;
      this.#logger.silly(chunk);
    });
    client.stderr!.setEncoding("utf8").on("data", (chunk: string) => this.#logger.warn(chunk));
    // A connection that stays open for later commands would keep the error output open too.
    const [[code]] = await Promise.all([once(client, "exit") as Promise<[number | null]>, once(client.stdout!, "end")]);
    if (code !== 0) throw new Error(`ssh process existed with code ${code}`);
    return output;
  }

  onDestroy(): void {
    this.#end.abort();
  }

  #listArguments({ username, host, sshKey, sshArgs = [], command }: SshRequest): string[] {
    const options = [
      "IdentitiesOnly=yes",
      "PubkeyAcceptedKeyTypes=+ssh-rsa",
      "ControlMaster=auto",
      "ControlPersist=30m",
      "ServerAliveInterval=60",
      "ServerAliveCountMax=120",
      // The key of a new host is kept there, and a host with another key than the kept one refused.
      "StrictHostKeyChecking=accept-new",
      `UserKnownHostsFile="${this.getDefaultKnownHostsPath()}"`,
      // It would ask for a password in the terminal from which the application was started, and wait there.
      "BatchMode=yes",
    ];
    return [
      // The user's own settings are for their own connections.
      "-F",
      "/dev/null",
      ...options.flatMap((option) => ["-o", option]),
      ...(sshKey ? ["-i", sshKey] : []),
      ...sshArgs,
      // What follows is no option, whatever it looks like.
      "--",
      `${username}@${host}`,
      // The gateways of hosts expect one word.
      ...(command ? [`'${command.replaceAll("'", `'\\''`)}'`] : []),
    ];
  }
}

function findSshFolder(): string {
  return join(processContext.homePath!, ".ssh");
}

/** Holds `ssh` and `rsync`. */
function findClientFolder(): string {
  // The system's version 20 is macOS 11, below which the programs need libraries of their own.
  const isOldMacOs = process.platform === "darwin" && Number.parseInt(release(), 10) < 20;
  return findResource("bin", "rsync", isOldMacOs ? "darwin10.15" : process.platform);
}

import { type SpawnOptions, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir } from "node:fs/promises";
import { delimiter, join } from "node:path";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { osPath } from "../../../node/osPath.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { findClientFolder } from "./findClientFolder.ts";
import { findRefusal } from "./findRefusal.ts";

export interface SshRequest {
  username: string;
  host: string;
  /** The path of a private key. */
  sshKey?: string;
  sshArgs?: string[];
  command?: string;
  /** A `PATH` in `env` is searched before the application's own, but after the folder of the client that ships. */
  spawnOptions?: SpawnOptions;
}

/** Runs commands on other machines. Both the host and the user have to prove who they are with their keys. */
export class SshService {
  readonly #logger: Logger;
  readonly #end = new AbortController();

  constructor({ orvelLogger }: Pick<PlatformFloor, "orvelLogger">) {
    this.#logger = orvelLogger.child({ thread: "main", class: "SshService" });
  }

  /** Returns the path in the form that the client uses. */
  getDefaultKnownHostsPath(): string {
    return osPath.maybeConvertToCygwinPath(join(findSshFolder(), "known_hosts"), false);
  }

  /** If the client can't store the keys of new hosts, it connects anyway and would never notice a changed key. */
  async createKnownHostsFolder(): Promise<void> {
    await mkdir(findSshFolder(), { recursive: true, mode: 0o700 });
  }

  /**
   * Returns the command's output. Fails if its exit code is not 0, which the error has as its `code`. It is 255 when there was
   * no connection, for example because the host's or the user's key was rejected: the error's `cause` is what the client says.
   */
  async run(request: SshRequest): Promise<string> {
    await this.createKnownHostsFolder();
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
    let complaints = "";
    client.stderr!.setEncoding("utf8").on("data", (chunk: string) => {
      complaints += chunk;
      this.#logger.warn(chunk);
    });
    // Don't wait for the end of the error output: a connection that stays open for later commands keeps it open too.
    const [[code]] = await Promise.all([once(client, "exit") as Promise<[number | null]>, once(client.stdout!, "end")]);
    if (code !== 0) {
      const cause = findRefusal(code, complaints);
      throw Object.assign(new Error(`ssh process existed with code ${code}`, { cause }), { code });
    }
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
      // Store the key of a new host there, and reject a host whose key has changed.
      "StrictHostKeyChecking=accept-new",
      `UserKnownHostsFile="${this.getDefaultKnownHostsPath()}"`,
      // Otherwise the client would ask for a password in the terminal from which the application was started, and wait.
      "BatchMode=yes",
    ];
    return [
      // Ignore the user's own SSH settings, which are meant for their own connections.
      "-F",
      "/dev/null",
      ...options.flatMap((option) => ["-o", option]),
      ...(sshKey ? ["-i", sshKey] : []),
      ...sshArgs,
      // Everything after this is not an option, even if it looks like one.
      "--",
      `${username}@${host}`,
      // The SSH gateways of the hosting platforms expect the command as one word.
      ...(command ? [`'${command.replaceAll("'", `'\\''`)}'`] : []),
    ];
  }
}

function findSshFolder(): string {
  return join(processContext.homePath!, ".ssh");
}

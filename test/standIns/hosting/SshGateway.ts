import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { cp, mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import { writeSite } from "../hostedWordPress.ts";
import type { Install } from "./hostedContent.ts";

const run = promisify(execFile);

interface RemoteCommand {
  user: string;
  host: string;
  command: string;
}

/**
 * The gateway through which rsync and other programs reach the installs. It takes the place of the SSH client and runs
 * the commands on this machine, where each install has a folder, and a dump that stands for its database.
 */
export class SshGateway {
  #folder = "";

  async start(folder: string): Promise<void> {
    this.#folder = folder;
    await cp(join(import.meta.dirname, "gateway"), folder, { recursive: true });
    for (const name of ["sites", "databases"]) await mkdir(join(folder, name));
    for (const name of ["authorized_keys", "commands"]) await writeFile(join(folder, name), "");
    process.env.PATH = this.clientFolder + delimiter + process.env.PATH;
  }

  end(): void {
    const folders = process.env.PATH!.split(delimiter);
    process.env.PATH = folders.filter((folder) => folder !== this.clientFolder).join(delimiter);
  }

  /** Comes first on the path of this process, and so of applications that it starts. */
  get clientFolder(): string {
    return join(this.#folder, "local");
  }

  getPublicPath(install: string): string {
    return join(this.#folder, "sites", install);
  }

  /** Compare this file before and after a push that fails. */
  getDatabasePath(install: string): string {
    return join(this.#folder, "databases", `wp_${install}.sql`);
  }

  async addInstall({ name, primary_domain: domain }: Pick<Install, "name" | "primary_domain">): Promise<void> {
    const [publicPath, databasePath] = [this.getPublicPath(name), this.getDatabasePath(name)];
    await mkdir(join(publicPath, "_velprivate"), { recursive: true });
    await writeSite({ publicPath, databasePath, domain, title: name });
  }

  async removeInstall(name: string): Promise<void> {
    await rm(this.getPublicPath(name), { recursive: true });
    await rm(this.getDatabasePath(name));
  }

  /** Lets in whoever has one of these keys, which are lines as OpenSSH writes them. */
  async setKeys(publicKeys: string[]): Promise<void> {
    await writeFile(join(this.#folder, "authorized_keys"), publicKeys.map((key) => `${key}\n`).join(""));
  }

  /** Returns what has reached the gateway, oldest first. */
  async listCommands(): Promise<RemoteCommand[]> {
    const commands = await readFile(join(this.#folder, "commands"), "utf8");
    return commands
      .split("\0")
      .slice(0, -1)
      .map((line) => {
        const [user = "", host = "", ...command] = line.split("|");
        return { user, host, command: command.join("|") };
      });
  }

  /**
   * Loses the line at the command with this number, which counts from 1 and from now. Without `afterBytes` the command
   * never arrives. Otherwise it runs, but the line takes no more than that to either side, and nobody hears how it ended.
   */
  async cutConnection(number: number, afterBytes?: number): Promise<void> {
    const total = (await this.listCommands()).length + number;
    await writeFile(join(this.#folder, "cut"), `${total} ${afterBytes ?? ""}\n`);
  }

  /** Leaves this much room for more files and rows. No file can grow beyond it, but several together could. */
  async fillDisk(bytesLeft = 0): Promise<void> {
    const folders = ["sites", "databases"].map((name) => join(this.#folder, name));
    const { stdout } = await run("du", ["--summarize", "--bytes", "--total", ...folders]);
    const [used] = stdout.trim().split("\n").at(-1)!.split("\t");
    await writeFile(this.#capacityPath, String(Number(used) + bytesLeft));
  }

  async freeDisk(): Promise<void> {
    await rm(this.#capacityPath, { force: true });
  }

  /**
   * Has something happen before the command with this number, which counts from 1 and from now, or in the middle of the next
   * import of a database. Both wait for its end.
   */
  async interrupt(moment: number | "import", act: () => Promise<void>): Promise<void> {
    const [hold, held] = ["hold", "held"].map((name) => join(this.#folder, name)) as [string, string];
    const name = moment === "import" ? moment : (await this.listCommands()).length + moment;
    await rm(held, { force: true });
    await writeFile(hold, `${name}\n`);
    const interrupt = async () => {
      while (!existsSync(held)) await delay(5);
      await act();
      await rm(hold);
    };
    void interrupt();
  }

  /** Makes imports of databases take longer. */
  async slowDown(seconds: number): Promise<void> {
    await writeFile(join(this.#folder, "pause"), String(seconds));
  }

  get #capacityPath(): string {
    return join(this.#folder, "capacity");
  }
}

import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync } from "node:fs";
import { mkdir, mkdtemp, readdir, readFile, readlink, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { delimiter, dirname, join } from "node:path";
import { createInterface } from "node:readline";
import { fileURLToPath } from "node:url";
import { unreachableEndpoints } from "../standIns/unreachableEndpoints.ts";
import { findFreePorts } from "./findFreePorts.ts";
import { takePorts } from "./takePorts.ts";

const entry = fileURLToPath(new URL("../../app/main/orvel.js", import.meta.url));

/** What the system's password prompt does, in place of the real one. Each call leaves a line in `prompts.log`. */
const promptScripts = {
  accepted: 'exec "$@"',
  refused: "exit 126",
  unanswered: 'exec tail -f "$0"',
};

export interface ShellAct {
  act: string;
  args: unknown[];
}

/** The real application with its own empty home. It prints the addresses of its windows instead of opening them. */
export class Orvel {
  readonly home: string;
  readonly process: ChildProcess;
  readonly #addresses: string[] = [];
  readonly #releasePorts: () => void;
  output = "";

  private constructor(home: string, process: ChildProcess, releasePorts: () => void) {
    this.home = home;
    this.process = process;
    this.#releasePorts = releasePorts;
    process.stderr?.on("data", (chunk) => (this.output += chunk));
    createInterface({ input: process.stdout! }).on("line", (line) => {
      this.output += `${line}\n`;
      if (!line.startsWith('{"window":')) return;
      const { window, address } = JSON.parse(line) as { window: string; address: string };
      // One that tells of a fault may come before the main window, or after it.
      if (window !== "dialog") this.#addresses.push(address);
    });
  }

  /**
   * With the `home` of an earlier run, the application finds everything as it left it. `launcher` is a program that
   * runs the application in its place, with its arguments.
   */
  static async start(
    options: { home?: string; environment?: NodeJS.ProcessEnv; arguments?: string[]; launcher?: string[] } = {},
  ) {
    const home = options.home ?? (await mkdtemp(join(tmpdir(), "orvel-")));
    const answersPath = join(home, "answers.json");
    if (!existsSync(answersPath)) await fillHome(home);
    const sitePorts = await takePorts();
    const [program, ...programArguments] = [...(options.launcher ?? []), process.execPath, entry];
    const child = spawn(program!, [...programArguments, ...(options.arguments ?? [])], {
      env: {
        ...process.env,
        NODE_ENV: "test",
        ORVELWP_LOG_LEVEL: "info",
        HOME: home,
        XDG_CONFIG_HOME: home,
        XDG_DATA_HOME: join(home, "data"),
        ORVEL_WINDOWS: "address",
        ORVEL_SHELL_LOG: join(home, "acts.jsonl"),
        ORVEL_SHELL_ANSWERS: answersPath,
        ORVEL_ENDPOINTS: join(home, "endpoints.json"),
        ORVEL_HOSTS_FILE: join(home, "hosts"),
        ORVEL_ROUTER_PORTS: (await findFreePorts(2)).join(),
        ORVEL_FIRST_SITE_PORT: String(sitePorts.first),
        PATH: join(home, "bin") + delimiter + process.env.PATH,
        ...options.environment,
      },
      stdio: ["ignore", "pipe", "pipe"],
    });
    return new Orvel(home, child, sitePorts.release);
  }

  get userDataPath(): string {
    return join(this.home, "Orvel");
  }

  /** Returns the address of the next window that was opened. Each address works for one page. */
  async nextWindow(): Promise<string> {
    for (let waitedMs = 0; this.#addresses.length === 0; waitedMs += 20) {
      if (waitedMs > 30_000 || this.process.exitCode !== null) throw new Error(`No window was opened:\n${this.output}`);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    return this.#addresses.shift()!;
  }

  async printed(text: string): Promise<void> {
    while (!this.output.includes(text)) {
      if (this.process.exitCode !== null) throw new Error(`It ended before it printed "${text}":\n${this.output}`);
      await new Promise((resolve) => setTimeout(resolve, 5));
    }
  }

  async readRecord(name: string): Promise<unknown> {
    return JSON.parse(await readFile(join(this.userDataPath, `${name}.json`), "utf8"));
  }

  /** Returns what the desktop would have shown, oldest first. */
  async acts(): Promise<ShellAct[]> {
    const text = await readFile(join(this.home, "acts.jsonl"), "utf8").catch(() => "");
    return text
      .split("\n")
      .filter(Boolean)
      .map((line) => JSON.parse(line) as ShellAct);
  }

  async answerDialogs(answers: { act: string; match?: string; answer: unknown }[]): Promise<void> {
    await writeFile(join(this.home, "answers.json"), JSON.stringify(answers));
  }

  /** Without this, all prompts are accepted. */
  async setPrompts(answer: keyof typeof promptScripts): Promise<void> {
    await writePrompt(this.home, answer);
  }

  /** Returns the commands for which somebody should have entered a password, oldest first. */
  async prompts(): Promise<string[]> {
    const text = await readFile(join(this.home, "prompts.log"), "utf8").catch(() => "");
    return text.split("\n").filter(Boolean);
  }

  async ended(): Promise<number | null> {
    if (this.process.exitCode === null && this.process.signalCode === null) await once(this.process, "exit");
    return this.process.exitCode;
  }

  /** Ends everything that is still running and removes the home. */
  async [Symbol.asyncDispose](): Promise<void> {
    // On SIGTERM, the application ends its servers too.
    this.process.kill("SIGTERM");
    const impatience = setTimeout(() => this.process.kill("SIGKILL"), 10_000);
    await this.ended();
    clearTimeout(impatience);
    await endServersOf(this.home);
    this.#releasePorts();
    await rm(this.home, { recursive: true, force: true, maxRetries: 5 });
  }
}

/** Kills the servers that are left: a database that is told to end while it is starting never does. */
async function endServersOf(home: string): Promise<void> {
  for (const pid of await readdir("/proc").catch(() => [])) {
    const program = await readlink(join("/proc", pid, "exe")).catch(() => "");
    if (!program.startsWith(join(home, "/"))) continue;
    try {
      process.kill(Number(pid), "SIGKILL");
    } catch {
      // The process has just ended by itself.
    }
  }
}

async function fillHome(home: string): Promise<void> {
  await writeFile(join(home, "answers.json"), "[]");
  await writeFile(join(home, "hosts"), "127.0.0.1 localhost\n");
  await writeFile(join(home, "endpoints.json"), JSON.stringify(unreachableEndpoints));
  await mkdir(join(home, "bin"));
  // Nothing in this home needs an administrator.
  await writePrompt(home, "accepted");
  await acceptTerms(home);
}

/** Without this, the application would first ask about its terms. Tests of that question bring their own record. */
async function acceptTerms(home: string): Promise<void> {
  const path = join(home, "Orvel", "user-preferences.json");
  if (existsSync(path)) return;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, JSON.stringify({ tosAcceptedVersionsList: ["5.2.5"] }));
}

async function writePrompt(home: string, answer: keyof typeof promptScripts): Promise<void> {
  const script = `#!/bin/sh\necho "$@" >>'${join(home, "prompts.log")}'\n${promptScripts[answer]}\n`;
  await writeFile(join(home, "bin", "pkexec"), script, { mode: 0o755 });
}

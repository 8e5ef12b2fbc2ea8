import { randomBytes } from "node:crypto";
import { createServer, type Server, type Socket } from "node:net";
import { readLines } from "../../../shared/cli/NdjsonBuffer.ts";
import type { CliReply } from "../../../shared/cli/records.ts";
import type { Logger } from "../../../shared/logging.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { isSameSecret } from "../../../node/isSameSecret.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";
import { CliCommands, type CommandCollaborators } from "./CliCommands.ts";
import type { IProcessService, IPtyService, PipeSession, TerminalSession } from "./commandSessions.ts";
import { CliCommandError } from "./errors/CliCommandError.ts";
import { joinSession } from "./joinSession.ts";
import { openCliSocket } from "./openCliSocket.ts";

type Collaborators = CommandCollaborators &
  Pick<SitesFloor, "analyticsV2" | "orvelLogger" | "tempDir"> & {
    processService: IProcessService;
    ptyService: IPtyService;
  };

interface Request {
  cmd: string;
  args: string[];
  flags: Record<string, unknown>;
}

/** How a request ended: the last line for the client, and the facts for the usage event. */
interface Outcome {
  answer: CliReply | { type: "done"; exitCode: number };
  exitCode: number;
  result?: unknown;
  errorMessage?: string;
}

const recordName = "cli-connection-info";
const bulkCommands = ["list", "start-all", "stop-all"];
/** Other flags may contain what the user has typed. */
const recordedFlags = ["all", "full"];

/** Answers the command-line client. */
export class CliSocketService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #commands: CliCommands;
  readonly #connections = new Set<Socket>();
  #server: Server | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#commands = new CliCommands(services);
    this.#logger = services.orvelLogger.child({ thread: "main", class: "CliSocketService" });
  }

  /** Done when clients can find the application. */
  async start(): Promise<void> {
    if (this.#server) throw new Error("CLI socket server already started.");
    const token = chooseToken();
    // A script may close its side after the request and still wait for the answer.
    const server = createServer({ allowHalfOpen: true }, (connection) => void this.#serve(connection, token));
    this.#server = server;
    const logError = (error: unknown) => this.#logger.error("CLI socket server error", { error });
    try {
      const { tempDir, userData } = this.#services;
      const socketPath = await openCliSocket(server, { tempDir, logger: this.#logger });
      server.on("error", logError);
      userData.set({ name: recordName, data: { socketPath, token }, ownerOnly: true });
      this.#logger.info(`CLI socket server ready at ${socketPath}`);
    } catch (error) {
      logError(error);
      this.#server = undefined;
      server.close();
      throw error;
    }
  }

  /** Done when the open connections have ended too. */
  async stop(): Promise<void> {
    const server = this.#server;
    if (!server) return;
    this.#server = undefined;
    this.#services.userData.remove(recordName);
    await new Promise<void>((resolve, reject) => server.close((error) => (error ? reject(error) : resolve())));
  }

  /** Clients that still wait for an answer see the connection close. */
  async onDestroy(): Promise<void> {
    const stopped = this.stop();
    for (const connection of this.#connections) connection.destroy();
    await stopped;
  }

  async #serve(connection: Socket, token: string): Promise<void> {
    this.#connections.add(connection);
    connection.on("close", () => this.#connections.delete(connection));
    connection.on("error", (error) => this.#logger.warn("CLI socket connection error", { error }));
    const lines = readLines(connection);
    try {
      const { value: line } = await lines.next();
      const answer = line === undefined ? undefined : await this.#answer(line, token, connection, lines);
      if (answer) connection.write(`${JSON.stringify(answer)}\n`);
      connection.end();
      // If we closed with unread input, the client would see a broken connection.
      while (!(await lines.next()).done);
    } catch {
      // Only reading fails here, and that is logged above.
      connection.destroy();
    }
  }

  async #answer(
    line: string,
    token: string,
    connection: Socket,
    lines: AsyncIterable<string>,
  ): Promise<Outcome["answer"]> {
    const received = parseRequest(line);
    if (!received) return { ok: false, error: "Malformed request." };
    if (typeof received.token !== "string" || !isSameSecret(received.token, token)) {
      return { ok: false, error: "Invalid auth token." };
    }
    const startMs = performance.now();
    const request = cleanRequest(received);
    const outcome =
      request.cmd === "cli" ? await this.#stream(request, connection, lines) : await this.#runCommand(request);
    this.#trackCommandRun(request, outcome, performance.now() - startMs);
    return outcome.answer;
  }

  async #runCommand({ cmd, args, flags }: Request): Promise<Outcome> {
    try {
      const result = await this.#commands.run(cmd, args, flags);
      return { answer: { ok: true, data: result }, exitCode: 0, result };
    } catch (error) {
      const errorMessage = describeReason(error) || "Unknown error.";
      const details = error instanceof CliCommandError ? error.details : undefined;
      return { answer: { ok: false, error: errorMessage, details }, exitCode: 1, errorMessage };
    }
  }

  /** Runs WP-CLI. The output goes straight to the client, the answer follows when it ends. */
  async #stream(request: Request, connection: Socket, lines: AsyncIterable<string>): Promise<Outcome> {
    try {
      const session = await this.#startCliSession(request);
      const exitCode = await joinSession(session, connection, lines);
      return { answer: { type: "done", exitCode }, exitCode };
    } catch (error) {
      this.#logger.error("CLI stream failed", { error });
      const errorMessage = describeReason(error) || "Failed to run the WP-CLI command.";
      return { answer: { ok: false, error: errorMessage }, exitCode: 1, errorMessage };
    }
  }

  async #startCliSession({ args: [nameOrId, ...wpCliArgs], flags }: Request): Promise<PipeSession | TerminalSession> {
    const { processService, ptyService, siteProcessManager, wpCli } = this.#services;
    const site = this.#commands.resolveSite(nameOrId);
    if (siteProcessManager.getSiteStatus(site) !== "running") {
      throw new Error(`Site "${site.name}" is not running. Start it first with: orvelwp start "${site.name}"`);
    }
    // By default plugins and themes are skipped, but the user's own commands should see the site as it is.
    const descriptor = wpCli.buildSpawnDescriptor(site, wpCliArgs, { skipPlugins: false, skipThemes: false });
    if (flags.tty === false) return processService.spawn(descriptor);
    const toSize = (value: unknown, standard: number) => (typeof value === "number" ? value : standard);
    return await ptyService.spawn({ ...descriptor, cols: toSize(flags.cols, 80), rows: toSize(flags.rows, 24) });
  }

  #trackCommandRun({ cmd, flags }: Request, { exitCode, result, errorMessage }: Outcome, durationMs: number): void {
    const isBulk = bulkCommands.includes(cmd);
    this.#services.analyticsV2.trackEvent("v2_cli_command_run", {
      command: cmd,
      command_scope: isBulk ? "bulk" : "single",
      site_count: Array.isArray(result) ? result.length : isBulk ? 0 : 1,
      flags_passed: Object.keys(flags).filter((name) => recordedFlags.includes(name)),
      status: exitCode === 0 ? "success" : "failure",
      duration_ms: Math.round(durationMs),
      exit_code: exitCode,
      ...(errorMessage && { error_message: errorMessage }),
    });
  }
}

/** New at each start, unless a development tool has set one. */
function chooseToken(): string {
  const given = process.env.NODE_ENV !== "production" && process.env.CLI_AUTH_TOKEN;
  return given || randomBytes(96).toString("base64");
}

function parseRequest(line: string): Partial<Record<keyof Request | "token", unknown>> | undefined {
  try {
    return (JSON.parse(line) as object | null) ?? undefined;
  } catch {
    return undefined;
  }
}

function cleanRequest({ cmd, args, flags }: NonNullable<ReturnType<typeof parseRequest>>): Request {
  return {
    cmd: String(cmd),
    args: Array.isArray(args) ? args.map(String) : [],
    flags: Object(flags) as Record<string, unknown>,
  };
}

import { once } from "node:events";
import { lstatSync, readFileSync } from "node:fs";
import { connect, type Socket } from "node:net";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { type ByteFrame, ByteFrames, readBytes } from "../shared/cli/ByteFrames.ts";
import { readLines } from "../shared/cli/NdjsonBuffer.ts";
import type { CliReply, CliRequest } from "../shared/cli/records.ts";
import { CliCommandError, OrvelNotRunningError } from "./errors.ts";
import { getAppName, getUserDataPath } from "./places.ts";

const RESPONSE_TIMEOUT_MS = 10_000;
/** These commands answer only after servers and databases have started or stopped. */
const LIFECYCLE_RESPONSE_TIMEOUT_MS = 600_000;
const lifecycleCommands = ["new", "start", "start-all", "stop", "stop-all"];

type StreamFrame = ByteFrame | { type: "done"; exitCode: unknown } | { ok: false; error?: string };

/** Returns the application's answer. */
export async function sendCommand(cmd: string, args: string[] = [], flags?: CliRequest["flags"]): Promise<unknown> {
  const timeoutMs = lifecycleCommands.includes(cmd) ? LIFECYCLE_RESPONSE_TIMEOUT_MS : RESPONSE_TIMEOUT_MS;
  const connection = openConnection({ cmd, args, flags });
  const timer = setTimeout(
    () => connection.destroy(new Error("Timed out waiting for a response from Orvel.")),
    timeoutMs,
  );
  try {
    const { value: reply } = await readFrames<CliReply>(connection).next();
    if (reply.ok === true) return reply.data;
    throw new CliCommandError(reply.error, reply.details);
  } finally {
    clearTimeout(timer);
    connection.destroy();
  }
}

/** Connects a program that the application runs to this process's input and output. Returns its exit code. */
export async function sendStreamingCommand(
  cmd: string,
  args: string[],
  outputs: { stdout: Writable; stderr: Writable },
): Promise<unknown> {
  const { columns, rows } = process.stdout;
  const flags = { tty: isInteractiveTerminal(), cols: columns || 80, rows: rows || 24 };
  const connection = openConnection({ cmd, args, flags });
  forwardInput(process.stdin, connection).catch((error: Error) => connection.destroy(error));
  try {
    for await (const frame of readFrames<StreamFrame>(connection)) {
      if ("ok" in frame) throw new Error(frame.error ?? "Unknown error from Orvel.");
      if (frame.type === "done") return frame.exitCode;
      // A newer application may send other frames too.
      if (frame.type === "stdout" || frame.type === "stderr") await write(outputs[frame.type], readBytes(frame));
    }
    return undefined;
  } finally {
    connection.destroy();
    // An open terminal would keep this process alive.
    process.stdin.unref?.();
  }
}

/** Whether a person sits at all three streams. */
export function isInteractiveTerminal(): boolean {
  return [process.stdin, process.stdout, process.stderr].every(({ isTTY }) => isTTY);
}

function openConnection(command: Omit<CliRequest, "token">): Socket {
  const { socketPath, token } = findApplication();
  const connection = connect(socketPath);
  connection.write(`${JSON.stringify({ token, ...command } satisfies CliRequest)}\n`);
  return connection;
}

/** Read each time, since the token changes with every start of the application. */
function findApplication(): { socketPath: string; token: string } {
  try {
    const path = join(getUserDataPath(), "cli-connection-info.json");
    const info = JSON.parse(readFileSync(path, "utf8")) as { socketPath: string; token: string };
    // While the application is closed, anyone on this machine could listen in its place for tokens and passwords.
    if (process.platform === "win32" || lstatSync(info.socketPath).uid === process.getuid!()) return info;
  } catch {
    // The record is missing or damaged. The application writes a new one when it starts.
  }
  throw new OrvelNotRunningError();
}

/** Fails when the connection ends, since callers stop reading after their last frame. */
async function* readFrames<Frame>(connection: Socket): AsyncGenerator<Frame, never> {
  try {
    for await (const line of readLines(connection)) yield parseFrame(line) as Frame;
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException;
    if (["ENOENT", "ECONNREFUSED"].includes(code)) throw new OrvelNotRunningError();
    if (!["ECONNRESET", "EPIPE"].includes(code)) throw error;
  }
  throw new Error(`The connection to ${getAppName()} closed before the command finished.`);
}

function parseFrame(line: string): object {
  try {
    return Object(JSON.parse(line)) as object;
  } catch {
    throw new Error("Received a malformed response from Orvel.");
  }
}

async function forwardInput(input: Readable, connection: Socket): Promise<void> {
  const frames = new ByteFrames("stdin");
  await once(connection, "connect");
  for await (const chunk of input.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    await write(connection, frames.encode(chunk));
  }
  connection.write(`${frames.end()}${JSON.stringify({ type: "stdin-end" })}\n`);
}

/** Done when the stream can take more, so that the fast side waits for the slow one. */
async function write(stream: Writable, data: string | Buffer): Promise<void> {
  if (data.length > 0 && !stream.write(data)) await once(stream, "drain");
}

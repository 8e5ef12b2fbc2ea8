import type { Socket } from "node:net";
import { type ByteFrame, ByteFrames, type ByteFrameType, readBytes } from "../../../shared/cli/ByteFrames.ts";
import type { PipeSession, SessionEnd, TerminalSession } from "./commandSessions.ts";

const signOfLifeMs = 1000;

/**
 * Connects a program to a client until the program ends, and returns its exit code. If the client leaves, the program is
 * ended too. Each side is read only as fast as the other one takes it.
 */
export async function joinSession(
  session: PipeSession | TerminalSession,
  connection: Socket,
  lines: AsyncIterable<string>,
): Promise<number> {
  const outputs: ByteFrames[] = [];
  const relay = (type: ByteFrameType) => {
    const frames = new ByteFrames(type);
    outputs.push(frames);
    return (data: Buffer) => {
      // Without a client, keep reading: the program can't end until all its output has been read.
      if (!connection.write(frames.encode(data)) && !connection.destroyed) session.pause();
    };
  };
  const separate = () => {
    connection.destroy();
    session.kill();
  };
  try {
    const end = new Promise<SessionEnd>((resolve) => session.onExit(resolve));
    connection.on("drain", () => session.resume());
    connection.on("close", separate);
    if ("onData" in session) {
      session.onData(relay("stdout"));
    } else {
      session.onStdout(relay("stdout"));
      session.onStderr(relay("stderr"));
    }
    // Input ends when the client leaves, which may have happened before the program started.
    forwardInput(session, connection, lines).then(separate, separate);
    const { exitCode } = await end;
    for (const frames of outputs) connection.write(frames.end());
    return exitCode;
  } finally {
    session.kill();
  }
}

async function forwardInput(
  session: PipeSession | TerminalSession,
  connection: Socket,
  lines: AsyncIterable<string>,
): Promise<void> {
  for await (const line of lines) {
    const frame = parseFrame(line);
    if (frame?.type === "stdin-end") session.endInput();
    if (!isInput(frame)) continue;
    // Nothing is read from the client until the program has taken this, so only a failed write shows that the client
    // left.
    const signsOfLife = setInterval(() => connection.write('{"type":"waiting"}\n'), signOfLifeMs);
    await session.write(readBytes(frame));
    clearInterval(signsOfLife);
  }
}

/** Newer clients may send frames that this version doesn't know. */
function parseFrame(line: string): Partial<Record<keyof ByteFrame, unknown>> | undefined {
  try {
    return Object(JSON.parse(line)) as object;
  } catch {
    return undefined;
  }
}

function isInput(frame: ReturnType<typeof parseFrame>): frame is ByteFrame {
  return frame?.type === "stdin" && typeof frame.data === "string" && typeof (frame.base64 ?? "") === "string";
}

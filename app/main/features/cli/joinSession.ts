import type { Socket } from "node:net";
import { type ByteFrame, ByteFrames, type ByteFrameType, readBytes } from "../../../shared/cli/ByteFrames.ts";
import type { PipeSession, SessionEnd, TerminalSession } from "./commandSessions.ts";

const signOfLifeMs = 1000;

/**
 * Joins a program to a client until the program has ended, and gives its exit code. A client that goes away takes the
 * program with it. Each side is read only as fast as the other one takes it.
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
      // A program whose client has left ends only when all its output has been read.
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
    // The input goes on until the client has left, perhaps before the program was there.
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
    // Nothing more is read from the client until the program takes this, so only writing shows that it has gone.
    const signsOfLife = setInterval(() => connection.write('{"type":"waiting"}\n'), signOfLifeMs);
    await session.write(readBytes(frame));
    clearInterval(signsOfLife);
  }
}

/** Later clients may send more than this application knows. */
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

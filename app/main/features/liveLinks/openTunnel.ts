import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { performServerHandshake } from "node:http2";
import { request as requestSecurely } from "node:https";
import type { Socket } from "node:net";
import { takenOver, tunnelProtocol, tunnelSettings, watchTunnel } from "../../../node/tunnelProtocol.ts";
import { ConnectionRefusedError } from "./ConnectionRefusedError.ts";
import { answerVisitor, type SharedSite } from "./answerVisitor.ts";

interface TunnelOptions extends SharedSite {
  /** Visitors need both. */
  username: string;
  password: string;
  /** Closes the tunnel, at any time. */
  signal: AbortSignal;
}

/**
 * Why a tunnel has ended: it was closed, the line broke, another computer has taken over the address, or the site's own
 * server is gone.
 */
export type TunnelEnd = "closed" | "lost" | "remoteShutdown" | "localError";

export interface Tunnel {
  /** By then, nobody gets through any more. */
  readonly ended: Promise<TunnelEnd>;
}

const timeoutMs = 20_000;

/** Opens a way from the public address to the site's own server. */
export async function openTunnel(options: TunnelOptions): Promise<Tunnel> {
  const { signal } = options;
  const line = await reachRelay(options);
  const session = performServerHandshake(line, { settings: tunnelSettings });
  watchTunnel(session, line);
  const { promise: ended, resolve } = Promise.withResolvers<TunnelEnd>();
  const end = (reason: TunnelEnd) => {
    resolve(reason);
    session.destroy();
  };
  session.on("stream", (stream, headers) => {
    answerVisitor(options, stream, headers, () => end("localError"));
  });
  session.on("goaway", (code) => end(code === takenOver ? "remoteShutdown" : "lost"));
  session.on("error", () => undefined);
  session.on("close", () => end("lost"));
  signal.addEventListener("abort", () => end("closed"));
  if (signal.aborted) end("closed");
  return { ended };
}

/** Returns the status with which the address answers visitors who have no password. Fails if there is no answer. */
export async function readStatus(url: URL, signal: AbortSignal): Promise<number> {
  const withTimeout = AbortSignal.any([signal, AbortSignal.timeout(5000)]);
  const request = requestSecurely({ ...findServer(url), method: "HEAD", signal: withTimeout }).end();
  const [response] = (await once(request, "response")) as [IncomingMessage];
  response.resume();
  return response.statusCode!;
}

async function reachRelay({ url, username, password, signal }: TunnelOptions): Promise<Socket> {
  const { headers, ...server } = findServer(url);
  const request = requestSecurely({
    ...server,
    auth: `${username}:${password}`,
    headers: { ...headers, connection: "Upgrade", upgrade: tunnelProtocol },
    signal: AbortSignal.any([signal, AbortSignal.timeout(timeoutMs)]),
  });
  const { promise, resolve, reject } = Promise.withResolvers<Socket>();
  request.on("upgrade", (_response, socket, head) => {
    socket.unshift(head);
    resolve(socket);
  });
  request.on("response", (response) => {
    response.resume();
    reject(describeRefusal(url, response.statusCode!));
  });
  request.on("error", reject);
  request.end();
  return await promise;
}

function describeRefusal({ hostname }: URL, status: number): Error {
  if (status >= 500 || status === 429) return new Error(`The server of ${hostname} answers with the status ${status}.`);
  return new ConnectionRefusedError(
    status === 409
      ? `Somebody else uses ${hostname} at the moment. Generate a new URL, or try again later.`
      : `The server of ${hostname} does not accept the Live Link. It answers with the status ${status}.`,
  );
}

/** Names below localhost lead to this machine, but many systems don't find them. */
function findServer({ host, hostname, port }: URL) {
  const isLocal = hostname.endsWith(".localhost");
  return { host: isLocal ? "127.0.0.1" : hostname, port, servername: hostname, headers: { host }, agent: false };
}

import { once } from "node:events";
import { type IncomingMessage, request as requestLocally } from "node:http";
import { constants, type IncomingHttpHeaders, performServerHandshake, type ServerHttp2Stream } from "node:http2";
import { request as requestSecurely } from "node:https";
import type { Socket } from "node:net";
import { pipeline } from "node:stream";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import {
  joinStreams,
  selectPassedOn,
  takenOver,
  tunnelProtocol,
  tunnelSettings,
  watchTunnel,
} from "../../../node/tunnelProtocol.ts";
import { ConnectionRefusedError } from "./ConnectionRefusedError.ts";

export interface TunnelOptions {
  /** The public address, without a path. */
  url: URL;
  /** Visitors need both. */
  username: string;
  password: string;
  /** Of the site's own server. */
  port: number;
  /** The name by which that server knows the site. */
  hostname: string;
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
  const session = performServerHandshake(await reachRelay(options), { settings: tunnelSettings });
  watchTunnel(session);
  const { promise: ended, resolve: end } = Promise.withResolvers<TunnelEnd>();
  const endWith = (reason: TunnelEnd) => {
    end(reason);
    session.destroy();
  };
  session.on("stream", (stream, headers) => {
    forward(options, stream, headers, () => endWith("localError"));
  });
  session.on("goaway", (code) => endWith(code === takenOver ? "remoteShutdown" : "lost"));
  session.on("error", () => undefined);
  session.on("close", () => end("lost"));
  options.signal.addEventListener("abort", () => endWith("closed"));
  if (options.signal.aborted) endWith("closed");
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
  const isTaken = status === 409;
  if (status >= 500 || status === 429) return new Error(`The server of ${hostname} answers with the status ${status}.`);
  return new ConnectionRefusedError(
    isTaken
      ? `Somebody else uses ${hostname} at the moment. Generate a new URL, or try again later.`
      : `The server of ${hostname} does not accept the Live Link (status ${status}).`,
  );
}

/** Names below localhost lead to this machine, but many systems don't find them. */
function findServer({ host, hostname, port }: URL) {
  const isLocal = hostname.endsWith(".localhost");
  return { host: isLocal ? "127.0.0.1" : hostname, port, servername: hostname, headers: { host }, agent: false };
}

function forward(
  { url, port, hostname }: TunnelOptions,
  stream: ServerHttp2Stream,
  headers: IncomingHttpHeaders,
  onLocalError: () => void,
): void {
  const isWebSocket = headers[":protocol"] === "websocket";
  // Without its length, the server would take the content for further requests.
  const hasUnknownLength = !isWebSocket && !stream.endAfterHeaders && headers["content-length"] === undefined;
  const request = requestLocally({
    // A connection for each request costs next to nothing here, and can't break when it is used again.
    agent: false,
    host: "127.0.0.1",
    port,
    method: isWebSocket ? "GET" : headers[":method"],
    path: headers[":path"],
    headers: {
      ...selectPassedOn(headers),
      ...(isWebSocket && { connection: "Upgrade", upgrade: "websocket" }),
      ...(hasUnknownLength && { "transfer-encoding": "chunked" }),
      host: hostname,
      "x-forwarded-proto": "https",
      // The helper in the site reads it.
      "orvel-live-link": url.host,
    },
  });
  request.on("response", (response) => {
    const answer = selectPassedOn(response.headers);
    if (answer.location) answer.location = leadToVisitor(answer.location, { url, port, hostname });
    stream.respond({ ...answer, ":status": response.statusCode });
    pipeline(response, stream, () => undefined);
  });
  request.on("upgrade", (response, socket, head) => {
    socket.unshift(head);
    stream.respond({ ...selectPassedOn(response.headers), ":status": 200 });
    joinStreams(socket, stream);
  });
  request.on("error", (error) => {
    if (hasCode(error, "ECONNREFUSED")) onLocalError();
    stream.close(constants.NGHTTP2_INTERNAL_ERROR);
  });
  stream.on("error", () => undefined);
  stream.on("close", () => request.destroy());
  if (stream.endAfterHeaders || isWebSocket) request.end();
  else stream.pipe(request);
}

/** The site redirects to its own address, which visitors can't reach. */
function leadToVisitor(
  location: string,
  { url, port, hostname }: Pick<TunnelOptions, "url" | "port" | "hostname">,
): string {
  const target = URL.parse(location);
  const isOwn = target?.hostname === hostname && ["", String(port)].includes(target.port);
  return isOwn ? url.origin + location.replace(/^\w+:\/\/[^/?#]*/, "") : location;
}

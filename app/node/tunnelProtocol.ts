import type { Http2Session, IncomingHttpHeaders, Settings } from "node:http2";
import type { Duplex } from "node:stream";

// What the application and a relay have to agree on. The application connects to the relay, since nobody gets through to it
// from outside. From then on, the relay sends the requests of visitors over this connection as HTTP/2.

/** The application asks the relay to go on with this. */
export const tunnelProtocol = "orvel-live-link";

/** With this code the relay ends a tunnel because another one has its address now. After any other end, it may come back. */
export const takenOver = 8;

/** A window of this size keeps also fast and distant lines busy. */
const windowBytes = 4 * 1024 * 1024;
const longestSilenceMs = 15_000;

/** WebSockets need the first. */
export const tunnelSettings: Settings = {
  enableConnectProtocol: true,
  enablePush: false,
  initialWindowSize: windowBytes,
};

/** Lines break without a word, for example when a computer sleeps. The session closes when the other side is gone. */
export function watchTunnel(session: Http2Session, line: Duplex & { bytesRead?: number }): void {
  session.setLocalWindowSize(windowBytes);
  let earlierBytes: number | undefined = -1;
  const timer = setInterval(() => {
    // The session alone would first wait until the line has taken what is still to be sent.
    if (line.bytesRead === earlierBytes || session.destroyed) return void line.destroy();
    earlierBytes = line.bytesRead;
    // On a slow line, the answer may wait long behind a large page. So whatever arrives is a sign of life.
    session.ping(() => undefined);
  }, longestSilenceMs);
  session.on("close", () => clearInterval(timer));
}

const ofOneConnection = [
  "connection",
  "http2-settings",
  "keep-alive",
  "proxy-connection",
  "te",
  "transfer-encoding",
  "upgrade",
];

/** Leaves out what holds for one connection only, and not for the next one on the way. */
export function selectPassedOn(headers: IncomingHttpHeaders): IncomingHttpHeaders {
  const named = String(headers.connection ?? "")
    .toLowerCase()
    .split(/[\s,]+/);
  const isPassedOn = ([name]: [string, unknown]) =>
    !name.startsWith(":") && !ofOneConnection.includes(name) && !named.includes(name);
  return Object.fromEntries(Object.entries(headers).filter(isPassedOn));
}

/** What comes from one goes to the other, until one of them ends. */
export function joinStreams(one: Duplex, other: Duplex): void {
  for (const [from, to] of [
    [one, other],
    [other, one],
  ] as const) {
    // Either side may go at any time.
    from.on("error", () => undefined);
    from.on("close", () => to.destroy());
    from.pipe(to);
  }
}

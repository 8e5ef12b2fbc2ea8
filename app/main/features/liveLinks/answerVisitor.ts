import { Agent, request as requestLocally } from "node:http";
import type { IncomingHttpHeaders, ServerHttp2Stream } from "node:http2";
import { pipeline } from "node:stream";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { joinStreams, selectPassedOn } from "../../../node/tunnelProtocol.ts";

export interface SharedSite {
  /** The public address, without a path. */
  url: URL;
  /** Of the site's own server. */
  port: number;
  /** The name by which that server knows the site. */
  hostname: string;
}

/** Web servers close connections that nobody uses. Some wait for five seconds only, so these are closed earlier. */
const agent = new Agent({ keepAlive: true, timeout: 2000 });

/** Gets the answer for a visitor of the public address from the site's own server. */
export function answerVisitor(
  site: SharedSite,
  stream: ServerHttp2Stream,
  headers: IncomingHttpHeaders,
  onServerGone: () => void,
): void {
  const isWebSocket = headers[":protocol"] === "websocket";
  const hasContent = !isWebSocket && !stream.endAfterHeaders;
  // Trailers get lost on the way. To announce them makes Node fail, unless the content has no length.
  const { trailer: _, ...passedOn } = selectPassedOn(headers);
  const request = requestLocally({
    agent,
    host: "127.0.0.1",
    port: site.port,
    method: isWebSocket ? "GET" : headers[":method"],
    path: headers[":path"],
    headers: {
      ...passedOn,
      ...(isWebSocket && { connection: "Upgrade", upgrade: "websocket" }),
      // Otherwise, the server would take the content for further requests.
      ...(hasContent && headers["content-length"] === undefined && { "transfer-encoding": "chunked" }),
      host: site.hostname,
      "x-forwarded-proto": "https",
      // The helper in the site reads it.
      "orvel-live-link": site.url.host,
    },
  });
  /** The visitor may be gone, or the site has answered what HTTP/2 does not know, such as the status 999. */
  const tryTo = (passOn: () => void) => {
    try {
      passOn();
    } catch (error) {
      stream.destroy(error as Error);
    }
  };
  request.on("response", (response) =>
    tryTo(() => {
      const answer = selectPassedOn(response.headers);
      if (answer.location) answer.location = leadToVisitor(answer.location, site);
      // Browsers take no cookies for the site's own domain. Without one, these are for the public address.
      const cookies = answer["set-cookie"]?.map((cookie) => cookie.replace(/; *domain=[^;]*/i, ""));
      if (cookies) answer["set-cookie"] = cookies;
      stream.respond({ ...answer, ":status": response.statusCode });
      pipeline(response, stream, () => undefined);
    }),
  );
  request.on("upgrade", (response, socket, head) =>
    tryTo(() => {
      socket.unshift(head);
      stream.respond({ ...selectPassedOn(response.headers), ":status": 200 });
      joinStreams(socket, stream);
    }),
  );
  request.on("error", (error) => {
    if (hasCode(error, "ECONNREFUSED")) onServerGone();
    // If it was only closed, the relay would not hear of it during an upload.
    stream.destroy(error);
  });
  stream.on("error", () => undefined);
  stream.on("close", () => request.destroy());
  if (!hasContent) {
    request.end();
    return;
  }
  stream.pipe(request, { end: false });
  stream.on("end", () => {
    // An upload that breaks off ends too, but its stream is closed by then. It must not pass for a whole one.
    if (!stream.closed) request.end();
  });
}

/** The site redirects to its own address, which visitors can't reach. */
function leadToVisitor(location: string, { url, port, hostname }: SharedSite): string {
  const target = URL.parse(location);
  const isOwn = target?.hostname === hostname && ["", String(port)].includes(target.port);
  return isOwn ? url.origin + location.replace(/^\w+:\/\/[^/?#]*/, "") : location;
}

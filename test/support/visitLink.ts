import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { type Agent, request } from "node:https";
import { text } from "node:stream/consumers";
import type { LiveLinkSettings } from "../../app/shared/types/LiveLink.ts";

interface Visit {
  /** Sent like an HTML form, or as JSON if it is a text. */
  content?: Record<string, string> | string;
  headers?: Record<string, string>;
  agent?: Agent;
}

/** Opens a page through a Live Link, like a browser that finds the relay on this machine. */
export async function visitLink(
  { subdomain, basicAuthUsername, basicAuthPassword }: LiveLinkSettings,
  clusterUrl: string,
  path: string,
  { content, headers, agent }: Visit = {},
) {
  const hostname = `${subdomain}.localhost`;
  const type = typeof content === "string" ? "application/json" : "application/x-www-form-urlencoded";
  const sent = request({
    host: "127.0.0.1",
    port: clusterUrl.split(":")[1],
    servername: hostname,
    rejectUnauthorized: false,
    agent,
    path,
    method: content ? "POST" : "GET",
    auth: `${basicAuthUsername}:${basicAuthPassword}`,
    headers: { host: `${subdomain}.${clusterUrl}`, ...(content && { "content-type": type }), ...headers },
  });
  sent.end(typeof content === "object" ? new URLSearchParams(content).toString() : content);
  const [response] = (await once(sent, "response")) as [IncomingMessage];
  return { status: response.statusCode!, headers: response.headers, text: await text(response) };
}

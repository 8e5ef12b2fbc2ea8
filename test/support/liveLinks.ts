import { once } from "node:events";
import type { IncomingMessage } from "node:http";
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { type Agent, request } from "node:https";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import type { LiveLinkSettings } from "../../app/shared/types/LiveLink.ts";
import type { Outside } from "../standIns/startStandIns.ts";
import { askOrvel } from "./askOrvel.ts";
import { issueStoredTokens } from "./issueStoredTokens.ts";
import { Orvel } from "./startOrvel.ts";

/** Starts an application whose user is signed in to the hub. */
export async function startSignedIn({ environment, hub }: Outside<"hub">): Promise<Orvel> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  await writeFile(join(home, "Orvel", "hub-api.json"), JSON.stringify(issueStoredTokens(hub)));
  return await Orvel.start({ home, environment });
}

/** Done when the link is open or closed. */
export async function switchLiveLink(
  orvel: Orvel,
  id: string,
  order: "startLiveLink" | "stopLiveLink",
): Promise<LiveLinkSettings> {
  const query = `mutation ($id: ID!) { ${order}(id: $id) { subdomain basicAuthUsername basicAuthPassword } }`;
  return (await askOrvel<Record<string, LiveLinkSettings>>(orvel, query, { id }))[order]!;
}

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

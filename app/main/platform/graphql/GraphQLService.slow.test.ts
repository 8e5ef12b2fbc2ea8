import { once } from "node:events";
import { mkdtempSync, rmSync, statSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { createClient } from "graphql-ws";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import type { Logger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { UserData } from "../app/UserData.ts";
import { gql } from "./gql.ts";
import { GraphQLService } from "./GraphQLService.ts";

const log = vi.fn<(message: string | Error, meta?: object) => void>();
const orvelLogger = { child: () => ({ error: log, warn: log, verbose: log }) } as unknown as Logger;
let folder: string;
let service: GraphQLService;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-graphql-"));
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/extraResources", userDataPath: folder };
  service = new GraphQLService({ orvelLogger, userData: UserData });
});
afterEach(async () => {
  vi.clearAllMocks();
  globalThis.graphqlConnectionInfo = undefined;
  await service.onDestroy();
  // The next server may get the same port, so give `fetch` time to notice that its old connections are closed.
  await setImmediate();
  rmSync(folder, { recursive: true });
});

const connection = () => globalThis.graphqlConnectionInfo!;
const bearer = () => `Bearer ${connection().authToken}`;

async function send(body: object | string, options?: RequestInit, url = connection().url) {
  const response = await fetch(url, {
    method: "POST",
    headers: { authorization: bearer() },
    body: typeof body === "string" ? body : JSON.stringify(body),
    ...options,
  });
  return { status: response.status, body: (await response.json()) as object };
}

const subscribe = vi.fn<(parent: unknown, args: { above: number }) => AsyncIterable<{ ticks: number }>>();

/** Registers a service with a query and a subscription. */
function registerClock() {
  const typeDefs = gql`
    extend type Query {
      time(zone: String!): String
    }
    extend type Subscription {
      ticks(above: Int!): Int
    }
  `;
  subscribe.mockImplementation((_parent, { above }) =>
    service.pubsub.subscribe<{ ticks: number }>("ticks", ({ ticks }) => ticks > above),
  );
  const time = (_parent: unknown, { zone }: { zone: string }) => {
    if (zone === "lost") throw new Error("No such zone.");
    return `noon in ${zone}`;
  };
  service.registerGraphQLService("Clock", typeDefs, { Query: { time }, Subscription: { ticks: { subscribe } } });
}

test("the server answers whoever has the token from the record, which is its owner's alone", async () => {
  registerClock();
  await service.start();
  const { port, authToken } = connection();
  expect(UserData.get("graphql-connection-info")).toEqual({
    port,
    authToken: expect.stringMatching(/^[A-Za-z0-9+/]{128}$/) as string,
    url: `http://127.0.0.1:${port}/graphql`,
    subscriptionUrl: `ws://127.0.0.1:${port}/graphql`,
  });
  const { mode } = statSync(UserData.getPath("graphql-connection-info"));
  expect(process.platform === "win32" || (mode & 0o777) === 0o600).toBe(true);

  const query = "query ($zone: String!) { time(zone: $zone) _empty }";
  expect(await send({ query, variables: { zone: "Oslo" } })).toEqual({
    status: 200,
    body: { data: { time: "noon in Oslo", _empty: null } },
  });
  for (const authorization of ["", authToken, `bearer ${authToken}`, `Bearer  ${authToken}`, `${bearer()}A`]) {
    expect(await send({ query: "{ __typename }" }, { headers: { authorization } })).toEqual({
      status: 401,
      body: { errors: [{ message: "Invalid Bearer token.", extensions: { code: "UNAUTHENTICATED" } }] },
    });
  }
  await expect(service.start()).rejects.toThrow("GraphQL server already started.");
});

test.each([
  ["sesame", "test", /^sesame$/],
  ["", "test", /^.{128}$/],
  ["sesame", "production", /^.{128}$/],
])("given the token %j in a %s build", async (given, build, expected) => {
  vi.stubEnv("GRAPHQL_AUTH_TOKEN", given);
  vi.stubEnv("NODE_ENV", build);
  await service.start();
  vi.unstubAllEnvs();
  expect(connection().authToken).toMatch(expected);
});

test("with its port taken, the server and its addresses have another", async () => {
  const other = createServer().listen(service.DEFAULT_PORT, "127.0.0.1");
  // If another program already uses the port, that is just as good.
  await once(other, "listening").catch(() => undefined);
  await service.start();
  other.close();
  expect(connection().port).not.toBe(service.DEFAULT_PORT);
  expect(await send({ query: "{ _empty }" })).toMatchObject({ status: 200 });
});

test("a window that opens while the schema is being built has the address, and its requests wait", async () => {
  const started = service.start();
  await expect.poll(() => globalThis.graphqlConnectionInfo, { interval: 1 }).toBeTruthy();
  const answer = send({ query: "{ _empty }" });
  await started;
  expect(await answer).toMatchObject({ status: 200 });
});

test("subscribers get what is published for them, in its order, until the application ends", async () => {
  registerClock();
  await service.start();
  const acknowledged = vi.fn<(socket: unknown, payload: unknown) => void>();
  const closed = vi.fn<(event: unknown) => void>();
  const client = createClient({
    url: connection().subscriptionUrl,
    webSocketImpl: WebSocket,
    connectionParams: { authToken: bearer() },
    retryAttempts: 0,
    on: { connected: acknowledged, closed },
  });
  const ticks = client.iterate({ query: "subscription { ticks(above: 1) }" });
  const first = ticks.next();
  await expect.poll(() => subscribe).toHaveBeenCalled();
  for (const tick of [1, 2, 3]) service.pubsub.publish("ticks", { ticks: tick });
  expect([await first, await ticks.next()]).toMatchObject([
    { value: { data: { ticks: 2 } } },
    { value: { data: { ticks: 3 } } },
  ]);
  expect(acknowledged.mock.calls[0]?.[1]).toEqual({ authToken: bearer() });

  const end = ticks.next().catch(() => undefined);
  await service.onDestroy();
  await end;
  expect(closed.mock.calls[0]?.[0]).toMatchObject({ code: 1001 });
});

test.each([{}, { authToken: "Bearer wrong" }, { authToken: 1 }])("a connection with %j is refused", async (payload) => {
  await service.start();
  const socket = new WebSocket(connection().subscriptionUrl, "graphql-transport-ws");
  const messages = vi.fn<(data: unknown) => void>();
  socket.on("message", messages);
  await once(socket, "open");
  socket.send(JSON.stringify({ type: "connection_init", payload }));
  const [code, reason] = (await once(socket, "close")) as [number, Buffer];
  expect([code, String(reason)]).toEqual([4403, "Invalid Bearer token."]);
  expect(messages).not.toHaveBeenCalled();
});

test("a page without the token can't keep the application busy with one huge message", async () => {
  // The library logs such disconnections to the console.
  using _quiet = vi.spyOn(console, "error").mockReturnValue();
  await service.start();
  const socket = new WebSocket(connection().subscriptionUrl, "graphql-transport-ws");
  await once(socket, "open");
  socket.send(JSON.stringify({ type: "connection_init", payload: { authToken: "x".repeat(101 * 1024) } }));
  expect((await once(socket, "close"))[0]).toBe(1009);
});

test("what can't be answered is explained, without a stack", async () => {
  registerClock();
  await service.start();
  const requests: [object | string, number, string, RequestInit?][] = [
    [{ query: '{ time(zone: "lost") }' }, 200, "No such zone."],
    [{ query: "{ date }" }, 400, 'Cannot query field "date" on type "Query".'],
    [{ query: "{ time(" }, 400, "Syntax Error: Expected Name, found <EOF>."],
    [{ query: "subscription { ticks(above: 1) }" }, 400, "Subscriptions need a WebSocket connection."],
    ["{", 400, "A request is a JSON record with a query."],
    [{ query: "{ _empty }", variables: "none" }, 400, "A request is a JSON record with a query."],
    [{ query: "{ _empty }", filler: "x".repeat(101 * 1024) }, 413, "This request is too large."],
    ["", 405, "Queries and mutations are posted.", { method: "GET", body: undefined }],
  ];
  for (const [body, status, message, options] of requests) {
    const answer = await send(body, options);
    expect(answer).toMatchObject({ status, body: { errors: [{ message }] } });
    expect(JSON.stringify(answer)).not.toContain("GraphQLService");
  }
  expect(log).toHaveBeenCalledWith("time failed: No such zone.", { stack: expect.stringContaining("time") as string });
  expect(await send({}, undefined, connection().url.replace("graphql", "other"))).toMatchObject({ status: 404 });
});

test("pages from anywhere may ask, and are told so before they send their token", async () => {
  await service.start();
  const { status, headers } = await fetch(connection().url, {
    method: "OPTIONS",
    headers: { "access-control-request-headers": "authorization,content-type" },
  });
  expect([status, headers.get("access-control-allow-origin"), headers.get("access-control-allow-headers")]).toEqual([
    204,
    "*",
    "authorization,content-type",
  ]);
});

test("a fragment that contradicts an earlier one is left out, and the log says whose it is", async () => {
  const declare = (field: string, type: string) => gql`extend type Query { ${field}: ${type} }`;
  service.registerGraphQLService("First", declare("time", "String"));
  service.registerGraphQLService("Second", declare("time", "Int"));
  service.registerGraphQLService("Third", declare("date", "String"));
  await service.start();
  expect(await send({ query: "{ time date }" })).toMatchObject({ body: { data: { time: null, date: null } } });
  const { message } = log.mock.calls
    .flatMap(([text, meta]) => (String(text).includes('"Second"') ? [(meta as { error: Error }).error] : []))
    .at(0)!;
  expect(message).toBe("The GraphQL schema has Query.time twice, as String and as Int.");
});

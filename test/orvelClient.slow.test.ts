import { EventEmitter, once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gql } from "@apollo/client";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { orvelLogger } from "../app/node/orvelLogger.ts";
import { UserData } from "../app/main/platform/app/UserData.ts";
import { gql as schema } from "../app/main/platform/graphql/gql.ts";
import { GraphQLService } from "../app/main/platform/graphql/GraphQLService.ts";
import { connectBroadcast } from "../app/shared/ipc/sendIPCEvent.ts";
import { processContext } from "../app/shared/processContext.ts";
import { orvelClient } from "../app/renderer/_graphql/orvelClient.ts";
import { findFreePorts } from "./support/findFreePorts.ts";

const service = new GraphQLService({ orvelLogger, userData: UserData });
let folder: string;

beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-client-"));
  processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: folder };
  const events = new EventEmitter();
  const on = (channel: string, listener: () => void) => {
    events.on(channel, listener);
    return () => events.off(channel, listener);
  };
  vi.stubGlobal("window", { desktopShell: { on } });
  vi.stubGlobal("reportError", vi.fn());
  connectBroadcast({
    toWindow: (channel, args) => events.emit(channel, {}, ...(JSON.parse(args) as unknown[])),
    toMainProcess: () => {},
  });
  service.registerGraphQLService(
    "Clock",
    schema`
      extend type Query {
        time: Int
      }
      extend type Subscription {
        ticks: Int
      }
    `,
    {
      Query: { time: () => 12 },
      Subscription: { ticks: { subscribe: () => service.pubsub.subscribe("ticks") } },
    },
  );
});
afterAll(async () => {
  orvelClient.stop();
  await service.onDestroy();
  rmSync(folder, { recursive: true });
});

test("what a window asks before the server has started is answered, and its subscriptions outlive the server", async () => {
  const answer = orvelClient.query({ query: gql("{ time }") });
  const ticks: unknown[] = [];
  const subscription = orvelClient
    .subscribe({ query: gql("subscription { ticks }") })
    .subscribe(({ data }) => ticks.push(data));
  const tickUntil = (count: number) =>
    vi.waitFor(
      () => {
        service.pubsub.publish("ticks", { ticks: count });
        expect(ticks).toContainEqual({ ticks: count });
      },
      { timeout: 20_000 },
    );

  const [port] = await findFreePorts(1);
  Object.assign(service, { DEFAULT_PORT: port });
  await service.start();
  expect(await answer).toMatchObject({ data: { time: 12 } });
  await tickUntil(1);

  const firstToken = globalThis.graphqlConnectionInfo?.authToken;
  await service.onDestroy();
  // The first try to connect again fails.
  const other = createServer((socket) => socket.destroy()).listen(port, "127.0.0.1");
  await once(other, "connection");
  other.close();
  await service.start();
  expect(globalThis.graphqlConnectionInfo?.authToken).not.toBe(firstToken);
  await tickUntil(2);
  expect(await orvelClient.query({ query: gql("{ time }"), fetchPolicy: "network-only" })).toMatchObject({
    data: { time: 12 },
  });
  subscription.unsubscribe();
});

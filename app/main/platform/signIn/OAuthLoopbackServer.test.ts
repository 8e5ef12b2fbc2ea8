import { once } from "node:events";
import { createServer, get } from "node:http";
import { expect, test } from "vitest";
import { findFreePorts } from "../../../../test/support/findFreePorts.ts";
import { hasIPv6 } from "../../../node/hasIPv6.ts";
import { OAuthLoopbackServer } from "./OAuthLoopbackServer.ts";

async function occupy(port: number, host: string) {
  const server = createServer().listen(port, host);
  await once(server, "listening");
  return server;
}

test.runIf(hasIPv6())("a port is taken only if nobody else can be mistaken for us there", async () => {
  const [taken, free] = (await findFreePorts(2)) as [number, number];
  await using _other = await occupy(taken, "::1");
  const listUris = (host: string) => [taken, free].map((port) => `http://${host}:${port}/callback`);
  {
    await using server = await OAuthLoopbackServer.start(listUris("localhost"));
    expect(server.redirectUri).toBe(`http://localhost:${free}/callback`);
    await expect(occupy(free, "127.0.0.1")).rejects.toThrow("EADDRINUSE");
    await expect(OAuthLoopbackServer.start(listUris("[::1]"))).rejects.toThrow("combinations failed");
    await using _v4 = await OAuthLoopbackServer.start([`http://127.0.0.1:${taken}/callback`]);
  }
  await using _again = await OAuthLoopbackServer.start([`http://[::1]:${free}/callback`]);
});

test("whoever comes for something else is turned away, and one who leaves early does no harm", async () => {
  const [port] = await findFreePorts(1);
  const server = await OAuthLoopbackServer.start([`http://127.0.0.1:${port}/callback`]);
  const code = server.receiveCode("mine", (response) => response.end("refused"));
  expect((await fetch(`http://127.0.0.1:${port}/favicon.ico`)).status).toBe(404);
  // Any page in the browser can lead here.
  for (const query of ["error=Call+0900", "error=Call+0900&state=yours", "code=2"]) {
    expect(await (await fetch(`${server.redirectUri}?${query}`)).text()).toBe("refused");
  }
  const impatient = get(`${server.redirectUri}?code=1&state=mine`).on("error", () => {});
  expect(await code).toBe("1");
  impatient.destroy();
  const patient = fetch(`${server.redirectUri}?state=mine`);
  server.answer((response) => response.end("done"));
  expect(await (await patient).text()).toBe("done");
  await server[Symbol.asyncDispose]();
  await expect(fetch(server.redirectUri)).rejects.toThrow("fetch failed");
});

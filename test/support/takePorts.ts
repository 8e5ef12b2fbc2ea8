import { once } from "node:events";
import { createServer, type Server } from "node:net";

/** Above those of an application that is in use. Systems assign ports from 32,768 upwards. */
const lowestPort = 12_000;
const count = 100;

/**
 * Takes a range of ports that no other test has, in this run or another one. Whoever listens at the last port has the
 * range, so it is free again when the test's process is gone, and the servers that it has left are too.
 */
export async function takePorts(): Promise<{ first: number; last: number; release: () => void }> {
  for (let first = lowestPort; ; first += count) {
    const last = first + count - 1;
    const server = await tryToListen(last);
    if (!server) continue;
    const ports = Array.from({ length: count - 1 }, (_, index) => first + index);
    const areFree = await Promise.all(ports.map(isFree));
    if (!areFree.includes(false)) return { first, last: last - 1, release: () => server.close() };
    server.close();
  }
}

export async function isFree(port: number): Promise<boolean> {
  const server = await tryToListen(port);
  if (server) await once(server.close(), "close");
  return server !== undefined;
}

/** Gives nothing if the port is taken. */
async function tryToListen(port: number): Promise<Server | undefined> {
  const server = createServer().unref();
  try {
    await once(server.listen(port, "127.0.0.1"), "listening");
    return server;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    return undefined;
  }
}

import { once } from "node:events";
import { takePorts, tryToListen } from "./takePorts.ts";

/** Those of this process. */
let range = { first: 0, last: -1 };

/** Until the process ends, no other test takes these ports, nor does the system for a connection. */
export async function findFreePorts(count: number): Promise<number[]> {
  const ports: number[] = [];
  while (ports.length < count) {
    if (range.first > range.last) range = await takePorts();
    const port = range.first++;
    // Programs that are no tests may have some.
    const server = await tryToListen(port);
    if (!server) continue;
    await once(server.close(), "close");
    ports.push(port);
  }
  return ports;
}

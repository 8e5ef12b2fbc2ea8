import { isFree, takePorts } from "./takePorts.ts";

/** Those of this process. */
let range = { first: 0, last: -1 };

/** Until the process ends, no other test takes these ports, nor does the system for a connection. */
export async function findFreePorts(count: number): Promise<number[]> {
  const ports: number[] = [];
  while (ports.length < count) {
    if (range.first > range.last) range = await takePorts();
    const port = range.first++;
    // Programs that are no tests may have some.
    if (await isFree(port)) ports.push(port);
  }
  return ports;
}

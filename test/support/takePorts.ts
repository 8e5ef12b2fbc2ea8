import { once } from "node:events";
import { createServer } from "node:net";

/** Systems assign ports from 32,768 upwards. */
const lowestPort = 23_000;
const count = 100;

/**
 * Takes a range of ports that no other test has, in this run or another one. Whoever listens at the last port has the
 * range, so it is free again when the test's process is gone.
 */
export async function takePorts(): Promise<{ first: number; release: () => void }> {
  for (let first = lowestPort; ; first += count) {
    const server = createServer().unref();
    try {
      await once(server.listen(first + count - 1, "127.0.0.1"), "listening");
      return { first, release: () => server.close() };
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== "EADDRINUSE") throw error;
    }
  }
}

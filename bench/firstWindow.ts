/*
 * Compares the start of the application up to its first painted screen with the start of a bare
 * browser up to its first painted page. Both sides use one virtual display and keep their own
 * folder for all turns, so later turns find what earlier ones have stored. Each side waits until
 * its process has ended before the next turn begins.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { findBrowser } from "../app/shell/main/findBrowser.ts";
import { startDisplay } from "../app/shell/testing/startDisplay.ts";
import { Orvel } from "../test/support/startOrvel.ts";
import { compareByTurns, type Measurement } from "./Measurement.ts";

const runs = 5;

/** Measures from the start of the process until its window has painted the first screen. */
export async function startOrvel(home: string, display: string): Promise<number> {
  const startMs = performance.now();
  const orvel = await Orvel.start({ home, environment: { ORVEL_WINDOWS: undefined, DISPLAY: display } });
  // The application reports the moment itself by printing this line, so the text has to match its
  // output exactly.
  await orvel.printed("The first screen is shown");
  const tookMs = performance.now() - startMs;
  orvel.process.kill("SIGTERM");
  // The next turn uses the same `home`, so this process has to be gone first. The time has been
  // taken already.
  await orvel.ended();
  return tookMs;
}

/** Measures from the start of the browser until it has painted a page with one word. */
async function openEmptyPage(profile: string, display: string): Promise<number> {
  // The callback of `requestAnimationFrame` runs just before a paint, and the timeout set in it
  // runs after that. The request thus tells the server that the page has been painted.
  const page = `<p>Empty</p><script>requestAnimationFrame(() => setTimeout(() => fetch("/painted")))</script>`;
  const server = createServer((request, response) => {
    // The server is an event emitter, so it can carry this event of our own to the `once` below.
    if (request.url === "/painted") server.emit("painted");
    response.setHeader("content-type", "text/html").end(page);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;

  const startMs = performance.now();
  // Chromium refuses to start as root with its sandbox, hence the extra argument for user 0.
  const browser = spawn(
    findBrowser()!,
    [
      `--app=http://127.0.0.1:${port}/`,
      `--user-data-dir=${profile}`,
      "--no-first-run",
      "--disable-background-networking",
      "--disable-component-update",
      "--disable-sync",
      "--disable-quic",
      ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    ],
    { env: { ...process.env, DISPLAY: display }, stdio: "ignore" },
  );
  await once(server, "painted");
  const tookMs = performance.now() - startMs;
  browser.kill();
  await once(browser, "exit");
  // The browser may have left connections open, and `close` would wait for them.
  server.closeAllConnections();
  server.close();
  return tookMs;
}

export const firstWindow: Measurement = {
  name: "First window, against an empty page in the same browser",
  unit: "ms",
  limit: 1.9,
  largestDifference: 250,
  async measure() {
    const display = await startDisplay();
    const home = await mkdtemp(join(tmpdir(), "orvel-"));
    const profile = join(home, "empty");
    const times = await compareByTurns(
      runs,
      () => startOrvel(home, display.name),
      () => openEmptyPage(profile, display.name),
    );
    display.end();
    // The retries help when something still writes to the folder while it is being removed.
    await rm(home, { recursive: true, force: true, maxRetries: 5 });
    return times;
  },
};

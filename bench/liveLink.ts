import { Agent } from "node:https";
import { startStandIns } from "../test/standIns/startStandIns.ts";
import { addSite } from "../test/support/addSite.ts";
import { startSignedIn, switchLiveLink, visitLink } from "../test/support/liveLinks.ts";
import { openAt } from "../test/support/openAt.ts";
import { compareByTurns, type Measurement, timed } from "./Measurement.ts";

type Open = (path: string) => Promise<{ text: string }>;

/** Opens the page and then all of its scripts and styles, like a browser. */
async function openWhole(open: Open): Promise<void> {
  const { text } = await open("/hello-world/");
  const files = [...text.matchAll(/(?:src|href)='(https?:[^']+\.(?:js|css)[^']*)'/g)].map(([, address]) => {
    const { pathname, search } = new URL(address!);
    return pathname + search;
  });
  // An error page without scripts would load quickly and pass for a good result.
  if (files.length === 0) throw new Error("That was another page.");
  await Promise.all(files.map(open));
}

export const liveLink: Measurement = {
  name: "A page of WordPress through a Live Link, against the same from the site's own web server",
  unit: "ms",
  limit: 1.5,
  async measure() {
    await using outside = await startStandIns("hub");
    await using orvel = await startSignedIn(outside);
    const { id, httpPort } = await addSite(orvel, "shop");
    const settings = await switchLiveLink(orvel, id, "startLiveLink");
    // Browsers also open at most six connections to a host over HTTP/1.1 and use them again.
    const agent = new Agent({ keepAlive: true, maxSockets: 6 });
    const times = await compareByTurns(
      50,
      () => timed(() => openWhole((path) => visitLink(settings, outside.hub.clusterUrl, path, { agent }))),
      () => timed(() => openWhole((path) => openAt(httpPort, `http://shop.local${path}`))),
    );
    // Connections that are kept alive stay open until the agent is destroyed.
    agent.destroy();
    return times;
  },
};

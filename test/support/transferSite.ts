import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type * as rendererApi from "../../app/api/renderer.ts";
import type { ConnectRequests } from "../../app/shared/ipc/connectMessages.ts";
import type { ConnectArgs } from "../../app/shared/types/ConnectArgs.ts";
import type { SiteBanner } from "../../app/shared/types/SiteBanner.ts";
import { issueStoredTokens } from "./issueStoredTokens.ts";
import { rendererApiLoaded } from "./rendererApiLoaded.ts";
import type { Outside } from "../standIns/startStandIns.ts";

/** A home for the application in which somebody is signed in to the hosting platforms that have been started. */
export async function createSignedInHome({
  identity,
  olderHosting,
}: Partial<Outside<"identity" | "olderHosting">>): Promise<string> {
  const home = await mkdtemp(join(tmpdir(), "orvel-"));
  await mkdir(join(home, "Orvel"));
  const store = (name: string, record: object) =>
    writeFile(join(home, "Orvel", `${name}.json`), JSON.stringify(record));
  if (identity) await store("velOAuth", issueStoredTokens(identity));
  if (olderHosting) await store("tarnwell-api", olderHosting.credentials);
  return home;
}

/** What a window sends to push to or pull from an environment of the stand-in. */
export function describeTransfer(
  localSiteId: string,
  installName: string,
  more: Partial<ConnectArgs> = {},
): ConnectArgs {
  return {
    localSiteId,
    veltraneInstallName: installName,
    veltraneInstallId: `install-${installName}`,
    veltranePrimaryDomain: `${installName}.veltrane.example`,
    environment: "production",
    includeSql: true,
    ...more,
  };
}

/** Pushes or pulls like a window. Returns the answer and the banners on the site. */
export async function transferSite(
  mainWindow: Page,
  direction: "push" | "pull",
  connectArgs: ConnectArgs,
): Promise<{ isDone: boolean; banners: SiteBanner[] }> {
  const channel = direction === "push" ? "velPushService:push" : "velPullService:pull";
  const { answer, banners } = await requestTransfer(mainWindow, channel, connectArgs);
  return { isDone: answer as boolean, banners };
}

/** The same for any channel, also those of Tarnwell. */
export async function requestTransfer<Channel extends keyof ConnectRequests>(
  mainWindow: Page,
  channel: Channel,
  request: Parameters<ConnectRequests[Channel]>[0],
): Promise<{ answer: unknown; banners: SiteBanner[] }> {
  await rendererApiLoaded(mainWindow);
  return await mainWindow.evaluate(
    async ([name, args]) => {
      const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as typeof rendererApi;
      const banners: SiteBanner[] = [];
      const stopListening = window.desktopShell.on("showSiteBanner", (_event, banner: SiteBanner) => {
        banners.push(banner);
      });
      const answer: unknown = await (ipcAsync as (name: string, args: unknown) => Promise<unknown>)(name, args);
      stopListening();
      return { answer, banners };
    },
    [channel, request] as [string, unknown],
  );
}

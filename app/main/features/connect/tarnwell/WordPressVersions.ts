import { coerce, compare } from "semver";
import { failedWordPressUpdate } from "../../../../shared/constants/failedWordPressUpdate.ts";
import { connectFindClosestTarnwellWP } from "../../../../shared/helpers/connectFindClosestTarnwellWP.ts";
import type { Site } from "../../../../shared/models/Site.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import type { ResourceSite } from "../../../accounts/tarnwell/resources.ts";
import type { SitesFloor } from "../../../sites/SitesFloor.ts";

type Collaborators = Pick<AccountsFloor & SitesFloor, "desktopShell" | "sendIPCEvent" | "tarnwellAPI" | "wpCli">;

const supportAddress = "support@gettarnwell.example";
const isDone = "Site has already upgraded to this version.";

/** Compares the WordPress of a local site with that of its counterpart on Tarnwell. */
export class WordPressVersions {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  /** Whether the site can be pushed. If not, people are told what they can do. */
  async check(site: Site, remoteSite: ResourceSite): Promise<boolean> {
    const { sendIPCEvent } = this.#services;
    const { difference, remoteVersion, supportedId } = await this.#compare(site, remoteSite);
    const look = { topIcon: "Exclamation", topIconColor: "Red" } as const;
    if (difference < 0) {
      const alert = {
        ...look,
        title: "You need to update WordPress first!",
        message:
          "Your Tarnwell site is running a newer version of WordPress. You'll need to update your Orvel site's WordPress version before pushing to Tarnwell.",
        buttonText: `Update to WordPress ${remoteVersion}`,
      };
      sendIPCEvent("showAlert", alert, this.#offerUpdate(site, remoteVersion));
      return false;
    }
    if (supportedId !== null) return true;
    sendIPCEvent("showAlert", {
      ...look,
      title: "Uh-oh! Unsupported version of WordPress.",
      message: `Your Orvel site is running a version of WordPress that Tarnwell does not support. Please contact ${supportAddress} if this issue persists.`,
      buttonText: "Okay",
    });
    return false;
  }

  /** Gives the request for the WordPress of the local site, if that is newer. Nobody has to wait until it is there. */
  async findUpgrade(site: Site, remoteSite: ResourceSite): Promise<(() => Promise<void>) | undefined> {
    const { difference, supportedId } = await this.#compare(site, remoteSite);
    if (difference <= 0) return undefined;
    return async () => {
      try {
        await remoteSite.upgrade().create({ upgrade: { type: "wordpress", wordpress_version_id: supportedId } });
      } catch (error) {
        if ((error as Error).message !== isDone) throw error;
      }
    };
  }

  /** The difference is positive if the local version is newer. */
  async #compare(site: Site, remoteSite: ResourceSite) {
    const { tarnwellAPI, wpCli } = this.#services;
    const [versions, { wordpress }, localVersion] = await Promise.all([
      tarnwellAPI.listWordpressVersions(),
      remoteSite.getReady(),
      wpCli.run(site, ["core", "version"]),
    ]);
    const [local, remote] = [localVersion, wordpress.version].map((version) => coerce(version) ?? "0.0.0");
    return {
      difference: compare(local!, remote!),
      remoteVersion: wordpress.version,
      supportedId: connectFindClosestTarnwellWP(localVersion, versions),
    };
  }

  /** Gives the channel of the button. Each site has one offer, however often people try to push it. */
  #offerUpdate(site: Site, version: string): string {
    const { desktopShell, sendIPCEvent, wpCli } = this.#services;
    const channel = `update-wordpress-pusher-${site.id}`;
    desktopShell.messages.removeAllListeners(channel);
    desktopShell.messages.once(channel, () => {
      sendIPCEvent("clearSiteBanner", { siteID: site.id, id: failedWordPressUpdate.id });
      wpCli
        .coreUpdate(site, version)
        .catch(() => sendIPCEvent("showSiteBanner", { siteID: site.id, ...failedWordPressUpdate }))
        .finally(() => sendIPCEvent("refreshSiteVersions"));
    });
    return channel;
  }
}

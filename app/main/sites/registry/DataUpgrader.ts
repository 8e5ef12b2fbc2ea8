import { getSettingsRecordName } from "../../../shared/constants/settings.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "userData" | "siteData">;

/** Converts records of earlier versions to the current format. Runs at every start. */
export class DataUpgrader {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  runUpgrades(): void {
    this.#forgetAdministrator();
    this.#takeOverUnfinishedSite();
    this.#services.siteData.reformatSites();
  }

  /** Earlier versions stored an administrator for all new sites, including the password. */
  #forgetAdministrator(): void {
    const { userData } = this.#services;
    const recordName = getSettingsRecordName("new-site-defaults");
    const defaults = userData.get<Record<string, unknown>>(recordName, {});
    delete defaults.adminUsername;
    delete defaults.adminPassword;
    userData.set(recordName, defaults);
  }

  /** Earlier versions created only one site at a time. The user may have run one of these versions last. */
  #takeOverUnfinishedSite(): void {
    const { userData } = this.#services;
    const unfinished = userData.get<{ id: string; places: string[] }>("unfinished-site");
    if (!unfinished) return;
    const others = userData.get<object>("unfinished-sites", {});
    userData.set("unfinished-sites", { ...others, [unfinished.id]: unfinished.places });
    userData.remove("unfinished-site");
  }
}

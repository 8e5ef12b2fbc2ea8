import { getSettingsRecordName } from "../../../shared/constants/settings.ts";
import type { Services } from "../serviceContainer/Services.ts";

type Collaborators = Pick<Services, "userData" | "siteData">;

/** Brings records of earlier versions into their present form, at every start. */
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

  /** Earlier versions kept one administrator for all new sites, with the password. */
  #forgetAdministrator(): void {
    const { userData } = this.#services;
    const recordName = getSettingsRecordName("new-site-defaults");
    const defaults = userData.get<Record<string, unknown>>(recordName, {});
    delete defaults.adminUsername;
    delete defaults.adminPassword;
    userData.set(recordName, defaults);
  }

  /** Earlier versions made one site at a time, and the last start may have been one of theirs. */
  #takeOverUnfinishedSite(): void {
    const { userData } = this.#services;
    const unfinished = userData.get<{ id: string; places: string[] }>("unfinished-site");
    if (!unfinished) return;
    userData.set("unfinished-sites", { [unfinished.id]: unfinished.places });
    userData.remove("unfinished-site");
  }
}

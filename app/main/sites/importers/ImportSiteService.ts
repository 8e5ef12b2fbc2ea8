import { defaultImportHelpDocLink } from "../../../shared/analytics/helpLinks.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import type { ImportData, ImportSiteSettings } from "../../../shared/types/ImportSiteSettings.ts";
import type { TarnwellSite } from "../../../shared/types/TarnwellRecords.ts";
import { describeReason } from "../../../node/describeReason.ts";
import { isFullDisk } from "../../../node/isFullDisk.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import { ImportError } from "./importErrors.ts";
import { importGetManifest } from "./manifests/importGetManifest.ts";
import {
  importerNames,
  type Importer,
  type Importers,
  importers,
  type ImporterServices,
  type ImporterSettings,
  type PullImporter,
} from "./importers.ts";

type Collaborators = ImporterServices & Pick<SitesFloor, "addIpcAsyncListener">;

interface PulledSite {
  site: Site;
  remoteSite: Pick<TarnwellSite, "primary_domain_url" | "wordpress">;
  /** Without it, the site keeps its own database. */
  dump?: string | undefined;
}

const backupSources = ["create_site_flow", "connect_tab", "site_backups_tab"];
const backupProviders = ["dropbox", "googleDrive"];

/** Picks the importer for an archive, and tells the user how the import went. */
export class ImportSiteService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  readonly #importers: Partial<Importers>;

  constructor(services: Collaborators, knownImporters = importers) {
    this.#services = services;
    this.#importers = { ...knownImporters };
    this.#logger = services.orvelLogger.child({ thread: "main", class: "ImportSiteService" });
  }

  listen(): void {
    this.#services.desktopShell.messages.on(
      "importSite",
      (_event, settings: ImportSiteSettings) => void this.run(settings),
    );
    this.#services.addIpcAsyncListener("importGetManifest", (archivePath, importData) =>
      importGetManifest(this.#services, archivePath, importData),
    );
  }

  /** For features, in their `listen()`. Until its importer is there, an import fails, and people are told. */
  addImporter<Name extends keyof Importers>(name: Name, Importer: Importers[Name]): void {
    this.#importers[name] = Importer;
  }

  /** Returns the new site, or nothing when the import was cancelled or has failed. A failure is shown to the user. */
  async run(settings: ImportSiteSettings): Promise<Site | undefined> {
    const { sendIPCEvent } = this.#services;
    let track = (_stage: string): void => {};
    try {
      // Add-ons send requests too.
      const { type = "" } = Object(settings.importData) as Partial<ImportData>;
      if (!Object.hasOwn(importerNames, type)) throw new Error("Importer type not recognized.");
      track = this.#trackImport(type, settings.importData);
      track("start");
      const site = await this.#createImporter(importerNames[type]!, toImporterSettings(settings)).run();
      if (site.customOptions?.cancelled === true) return undefined;
      sendIPCEvent("showToast", { toastTrigger: "import", toastType: "success" });
      track("success");
      return site;
    } catch (error) {
      const message = describeFailure(error);
      this.#logger.error(message, { originalError: error });
      sendIPCEvent("showToast", {
        toastTrigger: "import",
        toastType: "error",
        message: { message: `${message} See: `, link: defaultImportHelpDocLink },
      });
      sendIPCEvent("siteNotAdded", settings.siteName);
      track("failure");
      return undefined;
    }
  }

  /** For a site from Tarnwell. Its files don't come in an archive. */
  connectV2({ site, remoteSite, dump }: PulledSite): PullImporter {
    const { wordpress, primary_domain_url: domain } = remoteSite;
    return this.#createImporter("ImporterConnectV2", {
      archivePath: "",
      site,
      importData: {
        oldSite: { domain },
        wpVersion: wordpress.version,
        multiSiteInfo: {
          multisite: wordpress.multisite,
          subdomains: wordpress.multisite_subdomains,
          path: wordpress.multisite_path ?? "/",
          domain: site.domain,
          siteID: wordpress.multisite_site_id ?? 1,
          blogID: wordpress.multisite_blog_id ?? 1,
        },
        metadata: { table_prefix: wordpress.db_prefix, remoteSite, importSql: dump !== undefined },
        ...(dump !== undefined && { sql: [dump] }),
      },
    });
  }

  /** For a site from Veltrane. What the settings leave undefined becomes undefined for the site too. */
  connectVel(settings: ImportSiteSettings, site: Site): Importer {
    const importerSettings = toImporterSettings(settings);
    return this.#createImporter("ImporterVel", {
      ...importerSettings,
      site: { ...site.toJSON(), ...importerSettings.site },
    });
  }

  #createImporter<Name extends keyof Importers>(name: Name, settings: ImporterSettings): InstanceType<Importers[Name]> {
    const Importer = this.#importers[name];
    if (!Importer) throw new Error("This version of Orvel can't import sites of this kind yet.");
    return new Importer(this.#services, settings) as InstanceType<Importers[Name]>;
  }

  /** Sites from backups count as imports, and have an event of their own too. */
  #trackImport(type: string, { metadata }: ImportData): (stage: string) => void {
    const { analyticsV2 } = this.#services;
    const trackers = [analyticsV2.trackEventWithStatus("v2_site_import", { type })];
    if (type === "orvel-backup") {
      const properties = {
        source: backupSources.find((source) => source === metadata?.source) ?? "unknown",
        provider: backupProviders.find((provider) => provider === metadata?.provider) ?? "unknown",
      };
      trackers.push(analyticsV2.trackEventWithStatus("v2_backup_site_created", properties));
    }
    return (stage) => {
      for (const track of trackers) track(stage);
    };
  }
}

/** Most failures say what people can do. An `ImportError` only says which step has failed, so its reason follows. */
function describeFailure(error: unknown): string {
  let first: unknown = error;
  while (first instanceof Error && first.cause) first = first.cause;
  const reason = describeReason(first);
  if (isFullDisk(reason)) return "The disk is full.";
  const message = describeReason(error);
  if (!(error instanceof ImportError) || first === error) return message;
  return `${message}${message.endsWith(".") ? "" : ":"} ${reason.trim().split("\n")[0]}`;
}

function toImporterSettings(settings: ImportSiteSettings): ImporterSettings {
  const { phpVersion, database, environment, multiSite, webServer, customOptions, zip, importData } = settings;
  return {
    site: {
      name: settings.siteName,
      domain: settings.siteDomain,
      path: settings.sitePath,
      // Archives of unknown sites have a mere "php".
      phpVersion: /^\d/.test(phpVersion ?? "") ? phpVersion : undefined,
      database,
      environment,
      multiSite,
      webServer,
      customOptions,
      xdebugEnabled: importData.oldSite?.xdebugEnabled ?? false,
    },
    archivePath: zip,
    importData,
  };
}

import { getPreferredVersions } from "../constants/preferredVersions.ts";
import { SiteServiceRole, SiteServiceType } from "../constants/siteRecords.ts";
import { HooksMain } from "../hooks/HooksMain.ts";
import { processContext } from "../processContext.ts";
import type { ServiceSettings, SiteService, SiteServices } from "../types/SiteJSON.ts";
import { isWindows32Bit } from "./getVuzererorServicePlatform.ts";

const roles: Record<string, SiteServiceRole> = {
  apache: SiteServiceRole.HTTP,
  nginx: SiteServiceRole.HTTP,
  mariadb: SiteServiceRole.DATABASE,
  mysql: SiteServiceRole.DATABASE,
  php: SiteServiceRole.PHP,
};

const labels: Record<string, string> = {
  php: "PHP",
  mysql: "MySQL",
  mariadb: "MariaDB",
  nginx: "nginx",
  apache: "Apache",
  mailpit: "Mailpit",
};

type KnownService = keyof ReturnType<typeof getPreferredVersions>;

function createService(name: string, version: string, role = roles[name]): SiteService {
  return { name, version, type: SiteServiceType.VUZEREROR, role };
}

function getPreferredDatabase(): KnownService {
  const shipped = processContext.preferredVersions;
  // MySQL has no 32-bit build for Windows.
  return isWindows32Bit() || (shipped && !shipped.mysql) ? "mariadb" : "mysql";
}

/** Determines which services a site runs on. */
export class VuzererorServiceSharedUtils {
  static getPreferredServices(): SiteServices {
    const versions = getPreferredVersions();
    const names: KnownService[] = ["mailpit", "php", "nginx", getPreferredDatabase()];
    return Object.fromEntries(names.map((name) => [name, createService(name, versions[name].binVersion)]));
  }

  /** Returns the services for these settings, including changes by add-ons. */
  static getOrvelSiteServices(settings: ServiceSettings): SiteServices {
    const services = this.getPreferredServices();
    if (settings.phpVersion) services.php = createService("php", settings.phpVersion);
    const replace = (names: KnownService[], setting: string | undefined, role: SiteServiceRole) => {
      const { serviceName, binVersion } = this.getServiceSettingValueDetails(setting ?? "");
      if (!serviceName || !binVersion) return;
      for (const name of names) delete services[name];
      services[serviceName] = createService(serviceName, binVersion, role);
    };
    replace(["mysql", "mariadb"], settings.database, SiteServiceRole.DATABASE);
    replace(["nginx"], settings.webServer, SiteServiceRole.HTTP);
    return HooksMain.applyFilters("defaultSiteServices", services, settings);
  }

  /** Whether a new site gets the same services with these settings as without any. */
  static isPreferredDefaultsMatch({ phpVersion, database, webServer }: ServiceSettings): boolean {
    if (!phpVersion && !database && !webServer) return true;
    const preferred = this.getPreferredServices();
    const isPreferred = (setting: string | undefined) => {
      const { serviceName, binVersion } = this.getServiceSettingValueDetails(setting ?? "");
      return preferred[serviceName]?.version === binVersion;
    };
    return preferred.php?.version === phpVersion && isPreferred(database) && isPreferred(webServer);
  }

  /** Splits a text such as "mysql-8.4.0" into name and version. Neither of them contains a hyphen. */
  static getServiceSettingValueDetails(serviceString: string): { serviceName: string; binVersion: string } {
    const [serviceName = "", binVersion = ""] = serviceString.split("-");
    return { serviceName, binVersion };
  }

  /** Returns the settings that give a new site the same services. */
  static getNewSiteValuesFromService(services: SiteServices): Required<ServiceSettings> {
    const versions = getPreferredVersions();
    const toSetting = (names: KnownService[], preferredName: KnownService) => {
      const key = names.find((name) => services[name]) ?? preferredName;
      const { name = key, version } = services[key] ?? { version: versions[key].binVersion };
      return `${name}-${version}`;
    };
    return {
      phpVersion: services.php?.version || versions.php.binVersion,
      database: toSetting(["mysql", "mariadb"], getPreferredDatabase()),
      webServer: toSetting(["nginx", "apache"], "nginx"),
    };
  }

  static getRoleByServiceName(name: string): SiteServiceRole | undefined {
    return roles[name];
  }

  /** Returns the name that users see. The packages of add-ons bring a label of their own. */
  static capitalizeServiceName(name: string, ownLabel = name): string {
    return labels[name] ?? ownLabel;
  }
}

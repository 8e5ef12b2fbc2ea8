import { compareBuild } from "semver";
import type { SiteServiceRole } from "../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { AvailableService, AvailableServices } from "../../shared/types/AvailableService.ts";
import type { SiteServices } from "../../shared/types/SiteJSON.ts";
import type { TarnSelectOption } from "../_components/menus/TarnSelect.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";

/** Turns the services that a site can run on into options for a select. */
export class ServiceRendererUtils {
  static getAvailableServices(role?: SiteServiceRole): Promise<AvailableServices> {
    return ipcAsync("vuzererorServices:getServices", role);
  }

  static combineAvailableServices(services: AvailableServices = {}): AvailableService[] {
    return Object.values(services).flatMap((versions) => Object.values(versions));
  }

  static generateOptionLabel(
    { name = "", label: ownLabel, binVersion }: Partial<AvailableService>,
    nameInLabel: boolean,
    binVersionInLabel: boolean,
  ): string {
    const label = nameInLabel && VuzererorServiceSharedUtils.capitalizeServiceName(name, ownLabel);
    return [label, binVersionInLabel && binVersion].filter(Boolean).join(" ");
  }

  static getOptionValueByService({ name, version }: { name: string; version: string }): string {
    return `${name}-${version}`;
  }

  /** Offers only the newest nginx, ahead of all other services. */
  static mapServicesToOptions(
    services: AvailableServices | undefined,
    nameInLabel = false,
    binVersionInLabel = true,
  ): Record<string, TarnSelectOption> {
    const all = this.combineAvailableServices(services);
    const [newestNginx] = all
      .filter(({ name }) => name === "nginx")
      .sort((one, other) => compareBuild(other.version, one.version));
    const offered = [...(newestNginx ? [newestNginx] : []), ...all.filter(({ name }) => name !== "nginx")];
    return Object.fromEntries(
      offered.map((service) => {
        const value = `${service.name}-${service.binVersion}`;
        // Versions of the same service need more than its name to tell them apart.
        const isRepeated = offered.some((other) => other !== service && other.name === service.name);
        const label = this.generateOptionLabel(service, nameInLabel, binVersionInLabel || isRepeated);
        return [nameInLabel ? value : service.binVersion, { label, download: !service.registered, value }];
      }),
    );
  }

  /** The option value of the service that the site uses for this role. */
  static findServiceOptionValue(role: SiteServiceRole, services: SiteServices): string | undefined {
    const [name, service] = Object.entries(services).find(([, each]) => each.role === role) ?? [];
    return name && service && this.getOptionValueByService({ name, version: service.version });
  }
}

/*
 * Wraps the record of one Veltrane site and works out its links, picture and selectable
 * environments from it on each access. The dashboard link and the site address both go through one
 * default install. The environment list takes the installs, one for each environment, and adds
 * disabled entries for the environments that are missing. A site without a list of installs is
 * allowed: the links then use the site's name.
 */
import { endpoints, installDomains } from "../../../shared/constants/endpoints.ts";
import { VelEnvironmentEnum } from "../../../shared/constants/velEnvironments.ts";
import type { HostingRecord } from "../../../shared/hostingApi/records.ts";
import { EnvironmentBadge } from "../../_components/feedback/EnvironmentBadge.tsx";
import { genericSitePictures } from "../../_components/icons/SitePicture.tsx";
import {
  ConnectHostAdapterRemoteSiteBase,
  type ConnectHostAdapterRemoteSiteEnvironment,
} from "./ConnectHostAdapterRemoteSiteBase.ts";
import { EnableLinkDisabledOption } from "./EnableLinkDisabledOption.tsx";

type VelSite = HostingRecord<"Site">;
type VelInstall = NonNullable<VelSite["installs"]>[number];

const { Production, Staging, Development } = VelEnvironmentEnum;
const names = { [Production]: "Production", [Staging]: "Staging", [Development]: "Development" };

/** A site on Veltrane. Its environments are called installs there. */
export class ConnectHostAdapterVelRemoteSite extends ConnectHostAdapterRemoteSiteBase<VelSite> {
  readonly status = "active";

  get id(): string {
    return this.remoteSite.id;
  }

  get remoteSiteName(): string {
    return this.remoteSite.name;
  }

  get accountId(): string | undefined {
    return this.remoteSite.account.id;
  }

  get siteHostDashboardUrl(): string {
    return getInstallPage(this.#defaultInstallName);
  }

  get siteUrl(): string {
    return `https://${this.#defaultInstallName}.${installDomains.web}`;
  }

  /**
   * The length of the name picks the picture, so a name keeps its picture without anything being
   * stored. With 10 characters and 4 pictures, the index is 10 % 4 = 2.
   */
  get imgSrc(): string {
    return genericSitePictures[this.remoteSiteName.length % genericSitePictures.length]!;
  }

  /** Those that the site has, in the platform's order, and then those that it could have. */
  get environments(): ConnectHostAdapterRemoteSiteEnvironment[] {
    const all = this.remoteSite.installs ?? [];
    // Transfers name the environment, and so reach the first install of its kind.
    const installs = all.filter((install) => findInstall(all, install.environment) === install);
    // A site that only has a staging install gets production and then development from here.
    const missing = [Production, Development, Staging].filter((environment) => !findInstall(installs, environment));
    const named = installs.findLast(({ name }) => name);
    // The upgrade link needs an install with a name: production if it has one, else the last that
    // is named. If none is, the portal is searched for the site's name.
    const dashboardName = findInstall(installs, Production)?.name ?? named?.name;
    const href =
      dashboardName || !this.remoteSiteName
        ? getInstallPage(dashboardName ?? "")
        : `${endpoints.hostingPortal}/omni_search?${new URLSearchParams({ q: this.remoteSiteName })}`;
    // The added entries have no name, which is what disables them and gives them the upgrade link
    // below. An install of the site that lacks a name is treated in the same way.
    const entries: VelInstall[] = [...installs, ...missing.map((environment) => ({ environment }))];
    return entries.flatMap(({ name, environment }) => {
      // Without an environment there is no value to choose the entry by.
      if (!environment) return [];
      const environmentName = names[environment];
      return {
        value: environment,
        label: name ? `${environmentName} (${name})` : environmentName,
        disabled: !name,
        isDefault: environment === Production,
        icon: <EnvironmentBadge environment={environment} id={`vel-env-select-${environment}-icon`} />,
        secondaryText: name ? undefined : (
          <EnableLinkDisabledOption
            environment={environmentName}
            href={href}
            trackingKey="RemoteSiteUpgradeToProVeltrane"
          />
        ),
      };
    });
  }

  get #defaultInstallName(): string {
    const installs = this.remoteSite.installs ?? [];
    const install = installs.findLast(({ environment }) => environment === Production) ?? installs[0];
    return install?.name ?? this.remoteSiteName;
  }
}

export const findInstall = (installs: VelSite["installs"], environment: string | undefined) =>
  installs?.find((install) => install.environment === environment);

/**
 * Encoding keeps a name with a slash or a question mark within one segment of the path.
 */
const getInstallPage = (name: string) => `${endpoints.hostingPortal}/installs/${encodeURIComponent(name)}`;

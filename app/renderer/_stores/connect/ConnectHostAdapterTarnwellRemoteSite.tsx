import { coerce, lt } from "semver";
import { TarnwellSiteEnvironment } from "../../../shared/constants/connect.ts";
import { getTarnwellApp } from "../../../shared/constants/tarnwellApp.ts";
import type { TarnwellSite } from "../../../shared/types/TarnwellRecords.ts";
import { EnvironmentBadge } from "../../_components/feedback/EnvironmentBadge.tsx";
import {
  ConnectHostAdapterRemoteSiteBase,
  type ConnectHostAdapterRemoteSiteEnvironment,
} from "./ConnectHostAdapterRemoteSiteBase.ts";
import { ConnectHostAdapterRemoteSiteIncompats } from "./connectIncompatibilities.ts";
import { EnableLinkDisabledOption } from "./EnableLinkDisabledOption.tsx";

const { STAGING, PRODUCTION } = TarnwellSiteEnvironment;

const pullStatuses: Record<string, string> = {
  new: "Spinning Up...",
  finishing: "Spinning Up...",
  transferring: "Transferring...",
};

type Details = Pick<TarnwellSite, "avatars" | "server" | "wordpress">;

/** The platform also lists sites that it is still making. They have no details. */
type ListedSite = Omit<TarnwellSite, keyof Details> & { [Name in keyof Details]?: Details[Name] | null };

/** A site on Tarnwell. */
export class ConnectHostAdapterTarnwellRemoteSite extends ConnectHostAdapterRemoteSiteBase<ListedSite> {
  get id(): string {
    return String(this.remoteSite.id);
  }

  get remoteSiteName(): string {
    return this.remoteSite.name;
  }

  get status(): string {
    return this.remoteSite.status;
  }

  override get connectPullStatus(): string | undefined {
    return pullStatuses[this.status];
  }

  /** On this platform, every user has one account. */
  get accountId(): string {
    return this.meta.user.userId;
  }

  get siteHostDashboardUrl(): string {
    return getTarnwellApp().appUrl + this.remoteSite.site_path;
  }

  get siteUrl(): string {
    return `https://${this.remoteSite.primary_domain_url}`;
  }

  get imgSrc(): string {
    const address = this.remoteSite.avatars?.large_url;
    return address ? address.replace(/^(?:https?:)?(?:\/\/)?/, "https://") : "";
  }

  get environments(): ConnectHostAdapterRemoteSiteEnvironment[] {
    const hasStaging = this.remoteSite.staging_enabled;
    return [
      {
        value: STAGING,
        label: "Staging",
        icon: <EnvironmentBadge environment={STAGING} />,
        disabled: !hasStaging,
        secondaryText: hasStaging ? undefined : (
          <EnableLinkDisabledOption
            environment="staging"
            href={`${this.siteHostDashboardUrl}/advanced`}
            trackingKey="RemoteSiteUpgradeToProTarnwell"
          />
        ),
      },
      { value: PRODUCTION, label: "Production", icon: <EnvironmentBadge environment={PRODUCTION} />, isDefault: true },
    ];
  }

  override get incompats(): ConnectHostAdapterRemoteSiteIncompats {
    const { pull, push } = new ConnectHostAdapterRemoteSiteIncompats();
    if (this.$localSite && this.remoteSite.can_push === false) push.add("tw-not-pushable");
    if (this.remoteSite.wordpress?.multisite) {
      pull.add("multisite");
      push.add("multisite");
    }
    return { pull, push };
  }

  override get incompatWarnings(): ConnectHostAdapterRemoteSiteIncompats {
    const warnings = new ConnectHostAdapterRemoteSiteIncompats();
    const version = coerce(this.remoteSite.server?.php_version);
    if (version && lt(version, "7.1.0")) warnings.pull.add("phpupgrade");
    return warnings;
  }
}

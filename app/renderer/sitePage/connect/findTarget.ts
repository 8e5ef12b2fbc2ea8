import type { HostConnection } from "../../../shared/types/SiteJSON.ts";
import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

interface ChosenTarget {
  /** Missing, like the environment, as long as the usual one will do. */
  remoteSiteId?: string | undefined;
  environment?: ConnectEnvironment | undefined;
}

/** Finds out why a remote site can't be chosen. What stands against a pull stands against a push too. */
export const findObstacle = ({ incompats, incompatWarnings }: Pick<RemoteSite, "incompats" | "incompatWarnings">) =>
  [...incompats.pull, ...incompatWarnings.pull][0];

/**
 * Finds what is pushed to or pulled from: usually what the last push or pull has connected the site with. If the platform no
 * longer has it, or what people have chosen, nothing takes its place: they would overwrite a site that they have not asked for.
 */
export function findTarget(
  remoteSites: readonly RemoteSite[],
  chosen: ChosenTarget,
  connection: Pick<HostConnection, "remoteSiteId" | "remoteSiteEnv"> = {},
) {
  const remoteSiteId = chosen.remoteSiteId ?? connection.remoteSiteId;
  const isConnectedSite = remoteSiteId === connection.remoteSiteId;
  const wanted = chosen.environment ?? (isConnectedSite ? connection.remoteSiteEnv : undefined);
  const remoteSite = remoteSites.find((site) => site.id === remoteSiteId && !findObstacle(site));
  const environment = remoteSite?.environments.find(({ value, disabled, isDefault }) => {
    return !disabled && (wanted ? value === wanted : isDefault);
  });
  return {
    remoteSite,
    environment: environment?.value,
    /** Whether the site is connected with just that. */
    isUsual: isConnectedSite && wanted === connection.remoteSiteEnv,
  };
}

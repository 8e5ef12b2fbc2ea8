import type { ConnectEnvironment } from "../../_stores/connect/ConnectHostAdapterConfig.ts";
import type { RemoteSite } from "../../_stores/connect/ConnectHostAdapterRemoteSiteBase.ts";

interface ChosenTarget {
  /** Missing, like the environment, as long as the usual one will do. */
  remoteSiteId?: string | undefined;
  environment?: ConnectEnvironment | undefined;
}

/**
 * Finds out why a remote site can't be chosen. What stands against a pull stands against a push too. The environment of the
 * local site counts only once both are connected, so it doesn't count here: who has pushed a site can do so again.
 */
export const findObstacle = ({ incompats, incompatWarnings }: Pick<RemoteSite, "incompats" | "incompatWarnings">) =>
  [...incompats.pull, ...incompatWarnings.pull].find((kind) => kind !== "environment-custom");

/**
 * Finds what is pushed to or pulled from. If the platform no longer has what people have chosen, nothing takes its place:
 * they would overwrite a site that they have not asked for.
 */
export function findTarget(
  remoteSites: readonly RemoteSite[],
  chosen: ChosenTarget,
  connectedSiteId: string | undefined,
): { remoteSite: RemoteSite | undefined; environment: ConnectEnvironment | undefined } {
  const remoteSiteId = chosen.remoteSiteId ?? connectedSiteId;
  const remoteSite = remoteSites.find((site) => site.id === remoteSiteId && !findObstacle(site));
  const environment = remoteSite?.environments.find(({ value, disabled, isDefault }) => {
    return !disabled && (chosen.environment ? value === chosen.environment : isDefault);
  });
  return { remoteSite, environment: environment?.value };
}

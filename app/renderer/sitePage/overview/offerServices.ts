import type { SiteServiceRole } from "../../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { AvailableServices } from "../../../shared/types/AvailableService.ts";
import { ServiceRendererUtils } from "../../_actions/ServiceRendererUtils.ts";
import type { TarnSelectOption } from "../../_components/menus/TarnSelect.tsx";

interface Situation {
  role: SiteServiceRole;
  /** What the site uses now. */
  current: { name: string; version: string };
  /** Missing until they are known. */
  services: AvailableServices | undefined;
  showsName: boolean;
  showsVersion: boolean;
  offline: boolean;
}

interface Offer {
  options: Record<string, TarnSelectOption>;
  /** The value of an option that the site needs in order to work. */
  proposed: string | undefined;
}

/** Lists what a site can use for a role. What it uses now is always an option, even if nobody offers it any more. */
export function offerServices({ role, current, services, showsName, showsVersion, offline }: Situation): Offer {
  const value = ServiceRendererUtils.getOptionValueByService(current);
  const offered = ServiceRendererUtils.mapServicesToOptions(services, showsName, showsVersion);
  const own = Object.values(offered).find((option) => option.value === value);
  // Choosing what isn't installed downloads it.
  if (own) return { options: offered, proposed: own.download ? value : undefined };

  const isRepeated = services?.[current.name] !== undefined;
  const withVersion = showsVersion || isRepeated;
  const label = ServiceRendererUtils.generateOptionLabel(
    { name: current.name, binVersion: current.version },
    showsName,
    withVersion,
  );
  const options = {
    [value]: { label, value },
    ...ServiceRendererUtils.mapServicesToOptions(services, showsName, withVersion),
  };
  const preferred = ServiceRendererUtils.findServiceOptionValue(
    role,
    VuzererorServiceSharedUtils.getPreferredServices(),
  );
  // An older nginx may be there, although only the newest one is offered.
  const isInstalled = Object.values(services?.[current.name] ?? {}).some(
    ({ binVersion, registered }) => registered && binVersion === current.version,
  );
  // Without a network, the site's own version can't be downloaded, but the preferred one ships with the application.
  return { options, proposed: services && offline && !isInstalled ? preferred : undefined };
}

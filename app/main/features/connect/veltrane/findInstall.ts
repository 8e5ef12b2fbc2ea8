import type { ConnectArgs } from "../../../../shared/types/ConnectArgs.ts";
import type { AccountsFloor } from "../../../accounts/AccountsFloor.ts";
import { getDefaultDomain, requireInstallName } from "./installNames.ts";

/** A request with the environment that it is about. */
export interface InstallArgs extends ConnectArgs {
  veltraneInstallId: string;
  veltraneInstallName: string;
  veltranePrimaryDomain: string;
}

export interface FoundInstall extends InstallArgs {
  /** Whether its WordPress is a network of sites. */
  isNetwork: boolean;
}

/** Asks the platform for what whoever wants a transfer doesn't know. */
export async function findInstall(
  capi: Pick<AccountsFloor["capi"], "getInstall" | "getSiteAndInstallList">,
  request: ConnectArgs,
): Promise<FoundInstall> {
  const { environment, veltraneSiteId } = request;
  let { remoteSiteName, veltraneInstallId: id, veltraneInstallName: name } = request;
  if (!id || !name) {
    const site = (await capi.getSiteAndInstallList()).find((remoteSite) => remoteSite.id === veltraneSiteId);
    if (!site) throw new Error("Your account on Veltrane has no such site.");
    ({ id, name } = site.installs?.find((install) => install.environment === environment) ?? {});
    if (!id || !name) throw new Error(`${site.name} has no ${environment ?? "such"} environment on Veltrane.`);
    remoteSiteName ??= site.name;
  }
  requireInstallName(name);
  const { isMultisite, primaryDomain } = await capi.getInstall(id);
  return {
    ...request,
    ...(remoteSiteName !== undefined && { remoteSiteName }),
    veltraneInstallId: id,
    veltraneInstallName: name,
    veltranePrimaryDomain: request.veltranePrimaryDomain || primaryDomain || getDefaultDomain(name),
    isNetwork: Boolean(isMultisite),
  };
}

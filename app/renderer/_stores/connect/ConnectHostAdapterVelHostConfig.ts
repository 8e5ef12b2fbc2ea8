import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { ConnectHostAdapterVelLogo } from "../../_components/icons/ProviderLogo.tsx";
import type { VelStore } from "../VelStore.ts";
import type { ConnectHostAdapterConfig } from "./ConnectHostAdapterConfig.ts";

/** The main hosting platform. */
export class ConnectHostAdapterVelHostConfig implements ConnectHostAdapterConfig {
  readonly id = HostId.VEL;
  readonly name = "Veltrane";
  readonly usageName = "VEL";
  readonly logo = ConnectHostAdapterVelLogo;
  readonly profileUrl = ORVELWP_LINKS.VELTRANE_PROFILE;
  readonly #account: VelStore;

  constructor(account: VelStore) {
    this.#account = account;
  }

  get userId(): string | undefined {
    return this.#account.userId;
  }
}

import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { HostId } from "../../../shared/constants/siteRecords.ts";
import { ConnectHostAdapterTarnwellLogo } from "../../_components/icons/ProviderLogo.tsx";
import type { TarnwellStore } from "../TarnwellStore.ts";
import type { ConnectHostAdapterConfig } from "./ConnectHostAdapterConfig.ts";

/** The older hosting platform. */
export class ConnectHostAdapterTarnwellConfig implements ConnectHostAdapterConfig {
  readonly id = HostId.TARNWELL;
  readonly name = "Tarnwell";
  readonly usageName = "TW";
  readonly logo = ConnectHostAdapterTarnwellLogo;
  readonly profileUrl = ORVELWP_LINKS.TARNWELL_PROFILE;
  readonly #account: TarnwellStore;

  constructor(account: TarnwellStore) {
    this.#account = account;
  }

  get userId(): string | undefined {
    return this.#account.user?.username;
  }
}

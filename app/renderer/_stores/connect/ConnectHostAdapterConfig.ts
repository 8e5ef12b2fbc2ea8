import type { ComponentType } from "react";
import type { HostId } from "../../../shared/constants/siteRecords.ts";

/** What screens need of a hosting platform, so that they treat all platforms alike. */
export interface ConnectHostAdapterConfig {
  readonly id: HostId;
  readonly name: string;
  /** Its name in usage events. */
  readonly usageName: string;
  readonly logo: ComponentType;
  /** The page of the signed-in user on the platform. */
  readonly profileUrl: string;
  /** Whoever is signed in to the platform. */
  readonly userId: string | undefined;
}

import type { LiveLinkSettings, TunnelRequest } from "../../../shared/types/LiveLink.ts";

/** What the hub is asked for. Without this, it chooses name and password. */
interface TunnelInput {
  generated: boolean;
  /** The first part of the public host name. */
  name: string;
  auth: { type: "basic"; credentials: { username: string; password: string } };
}

/** What Live Links need from the account hub. */
export interface HubTunnels {
  createTunnelRequest(input?: TunnelInput): Promise<TunnelRequest>;
  /** Returns a free name with new credentials. */
  getAvailableSubdomain(): Promise<Required<LiveLinkSettings>>;
}

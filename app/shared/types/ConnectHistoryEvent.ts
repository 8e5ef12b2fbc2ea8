import type { ConnectDirection } from "../constants/connect.ts";

/** A push or pull of the past. */
export interface ConnectHistoryEvent {
  /** Milliseconds since 1970. */
  timestamp: number;
  direction: ConnectDirection;
  environment?: string;
  /** Of the remote site or environment. */
  remoteInstallName?: string;
}

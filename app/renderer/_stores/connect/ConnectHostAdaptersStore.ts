/*
 * Maps host ids to adapters, so that a connection that knows just its user's host id can find the
 * adapter to ask.
 */
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import type { ConnectHostAdapterConfig } from "./ConnectHostAdapterConfig.ts";

/** The hosting platforms by their ids. */
export class ConnectHostAdaptersStore {
  readonly #adapters = new Map<HostId, ConnectHostAdapterConfig>();

  constructor(adapters: ConnectHostAdapterConfig[]) {
    for (const adapter of adapters) this.registerHostAdapter(adapter.id, adapter);
  }

  /**
   * An adapter that is registered under a known id replaces the earlier one.
   */
  registerHostAdapter(hostId: HostId, adapter: ConnectHostAdapterConfig): void {
    this.#adapters.set(hostId, adapter);
  }

  getHostAdapter(hostId: HostId): ConnectHostAdapterConfig | undefined {
    return this.#adapters.get(hostId);
  }
}

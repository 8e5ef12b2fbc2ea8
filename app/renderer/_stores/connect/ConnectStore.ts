import { reaction } from "mobx";
import type { TarnwellStore } from "../TarnwellStore.ts";
import type { VelStore } from "../VelStore.ts";
import { ConnectHostAdaptersStore } from "./ConnectHostAdaptersStore.ts";
import { ConnectHostAdapterTarnwellConfig } from "./ConnectHostAdapterTarnwellConfig.ts";
import { ConnectHostAdapterVelHostConfig } from "./ConnectHostAdapterVelHostConfig.ts";
import { ConnectUsersStore } from "./ConnectUsersStore.ts";

/** The hosting platforms, and a connection for everybody who is signed in there. */
export class ConnectStore {
  readonly $users = new ConnectUsersStore();
  readonly $hostAdapters: ConnectHostAdaptersStore;

  constructor($tarnwell: TarnwellStore, $vel: VelStore) {
    const adapters = [new ConnectHostAdapterTarnwellConfig($tarnwell), new ConnectHostAdapterVelHostConfig($vel)];
    this.$hostAdapters = new ConnectHostAdaptersStore(adapters);
    for (const adapter of adapters) {
      const { id: hostId } = adapter;
      reaction(
        () => adapter.userId,
        (userId, earlierUserId) => {
          if (earlierUserId) this.$users.deregisterConnectionForHostUser({ hostId, userId: earlierUserId });
          if (userId) this.$users.registerConnectionForHostUser({ hostId, userId });
        },
        { fireImmediately: true },
      );
    }
  }
}

import { action, makeObservable, observableRef } from "mobx";
import type { HostId } from "../../../shared/constants/siteRecords.ts";

/** Somebody who is signed in to a hosting platform. */
export interface ConnectHostUser {
  hostId: HostId;
  userId: string;
}

/** What the window knows about a signed-in user's part of a hosting platform. */
export class ConnectUserStore {
  readonly user: ConnectHostUser;

  constructor(user: ConnectHostUser) {
    this.user = user;
  }
}

/** The signed-in users of all hosting platforms, in the order in which they came. */
export class ConnectUsersStore {
  connectionsByUser: readonly ConnectUserStore[] = [];

  constructor() {
    makeObservable(this, {
      connectionsByUser: observableRef,
      registerConnectionForHostUser: action,
      deregisterConnectionForHostUser: action,
    });
  }

  registerConnectionForHostUser(user: ConnectHostUser): void {
    if (this.getConnectionForHostUser(user)) return;
    this.connectionsByUser = [...this.connectionsByUser, new ConnectUserStore(user)];
  }

  deregisterConnectionForHostUser(user: ConnectHostUser): void {
    const connection = this.getConnectionForHostUser(user);
    this.connectionsByUser = this.connectionsByUser.filter((each) => each !== connection);
  }

  getConnectionForHostUser(user: ConnectHostUser): ConnectUserStore | undefined {
    const id = this.getConnectionIdForHostUser(user);
    return this.connectionsByUser.find((each) => this.getConnectionIdForHostUser(each.user) === id);
  }

  getConnectionByHostId(hostId: HostId): ConnectUserStore | undefined {
    return this.connectionsByUser.find(({ user }) => user.hostId === hostId);
  }

  getConnectionIdForHostUser({ hostId, userId }: ConnectHostUser): string {
    return `${hostId}:${userId}`;
  }
}

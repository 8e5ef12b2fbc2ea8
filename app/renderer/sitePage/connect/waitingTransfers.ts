import { observable } from "mobx";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { HostId } from "../../../shared/constants/siteRecords.ts";
import { tellFailedTransfer } from "../../_stores/connect/tellFailedTransfer.ts";

interface WaitingTransfer {
  hostId: HostId;
  direction: ConnectDirection;
}

const storageKey = "waitingTransfers";

/** Pushes and pulls that people have asked for, but that have not begun, by the ids of their sites. */
const waiting = observable.map<string, WaitingTransfer>({}, { deep: false });

export const findWaitingTransfer = (siteId: string): WaitingTransfer | undefined => waiting.get(siteId);

/** Has the transfer known as waiting until the task ends. */
export async function waitWith<Result>(
  siteId: string,
  transfer: WaitingTransfer,
  task: () => Promise<Result>,
): Promise<Result> {
  waiting.set(siteId, transfer);
  store();
  try {
    return await task();
  } finally {
    if (waiting.get(siteId) === transfer) waiting.delete(siteId);
    store();
  }
}

/** A page that is loaded again no longer does what it has waited for, and people would think that it does. */
export function tellForgottenTransfers(): void {
  const stored = JSON.parse(sessionStorage.getItem(storageKey) ?? "[]") as [string, WaitingTransfer][];
  const forgotten = stored.filter(([siteId]) => !waiting.has(siteId));
  if (forgotten.length === 0) return;
  store();
  for (const [siteId, { hostId, direction }] of forgotten) {
    const reason = new Error("The window was loaded again before it could begin. Nothing has been transferred.");
    tellFailedTransfer(siteId, hostId, direction, reason);
  }
}

function store(): void {
  sessionStorage.setItem(storageKey, JSON.stringify([...waiting]));
}

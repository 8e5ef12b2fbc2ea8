import type { ConnectDirection } from "../../../../shared/constants/connect.ts";
import { hasCode } from "../../../../shared/helpers/hasCode.ts";
import { ResponseError } from "../../../../shared/hostingApi/errors.ts";
import { describeReason } from "../../../../node/describeReason.ts";
import { RsyncError } from "../../../platform/ssh/RsyncService.ts";
import { decodeName, unreadableFilesCode } from "./rsyncOutput.ts";

export const lostConnection = "There is no connection to Veltrane.";

/** With which rsync ends when a file can't be written. */
const unwrittenFileCode = 11;

/** What the SSH client says when it could connect, but one side does not trust the other. */
const refusals: [complaint: RegExp, reason: string][] = [
  [
    /Permission denied \([a-z]/,
    "Veltrane does not let this computer in. If its key is new there, this may take some minutes: please try again.",
  ],
  [/Host key verification failed/, "The server that answers is not the one that Orvel knows as Veltrane's."],
];

/** Gives the reason that people read when a push or pull has failed. */
export function describeFailure(
  error: unknown,
  { direction, isSignedIn }: { direction: ConnectDirection; isSignedIn: boolean },
): string {
  // Who signs out takes the key away too.
  const isRefused = error instanceof ResponseError || hasCode(error, "255");
  if (isRefused && !isSignedIn) return "You are signed out of Veltrane. Please sign in again.";
  const [, refusal] = refusals.find(([complaint]) => complaint.test(String((error as Error).cause))) ?? [];
  if (refusal) return refusal;
  if (error instanceof RsyncError && error.code === unreadableFilesCode)
    return `Some files could not be transferred${error.file ? `, such as "${decodeName(error.file)}"` : ""}.`;
  if (error instanceof RsyncError && error.code === unwrittenFileCode)
    return `A file could not be written. The disk ${direction === "push" ? "there" : "of this computer"} may be full.`;
  // rsync and SSH end with these codes when there is no connection.
  return hasCode(error, "10", "12", "255") ? lostConnection : describeReason(error);
}

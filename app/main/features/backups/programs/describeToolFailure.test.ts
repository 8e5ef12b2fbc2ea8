import { expect, test } from "vitest";
import { describeToolFailure } from "./describeToolFailure.ts";

const address = "https://api.dropboxapi.com/2/files/list_folder";

test.each([
  ["the system has no rclone", "spawn /opt/bin/rclone ENOENT", "one is missing here"],
  [
    "the system has none for restic",
    'Fatal: create repository at rclone:dropbox:a1 failed: exec: "rclone": executable file not found in $PATH',
    "one is missing here",
  ],
  [
    "Dropbox is full",
    "rclone: ERROR : data/a1: upload failed: path/insufficient_space\nFatal: unable to save snapshot: server response unexpected: 500",
    "The storage is full.",
  ],
  [
    "Google Drive is full",
    "googleapi: Error 403: The user's Drive storage quota has been exceeded., storageQuotaExceeded",
    "The storage is full.",
  ],
  [
    "the user has removed the application at the provider",
    `ERROR : locks: list failed: expired_access_token/..\n${"runtime.goexit\n".repeat(20)}unable to create lock in backend`,
    "Disconnect the account",
  ],
  [
    "another computer deletes some",
    "unable to create lock in backend: repository is already locked exclusively by PID 7 on laptop by ann",
    "Try again when that has ended.",
  ],
  [
    "somebody has deleted files of theirs",
    "ignoring error for /a: ReadFull(<data/a1>): <data/a1> does not exist\nFatal: There were 4 errors",
    "The storage has lost a part of this backup.",
  ],
  [
    "nobody gives a new token any more",
    `rclone: ERROR : locks: Get "${address}": token expired and there's no refresh token - manually refresh`,
    "Disconnect the account",
  ],
  [
    "there is no network",
    `ERROR : Attempt 3/3 failed with 1 errors and: Post "${address}": dial tcp: no such host`,
    "The storage can't be reached (dial tcp: no such host).",
  ],
  [
    "there is none, and restic tells that to programs",
    JSON.stringify({ message_type: "exit_error", code: 1, message: `Fatal: Get "${address}": dial tcp: no such host` }),
    "The storage can't be reached (dial tcp: no such host).",
  ],
  [
    "something else has failed after the network had come back",
    `Post "${address}": unexpected EOF\n${"restoring\n".repeat(8)}Fatal: no space left on device`,
    "Fatal: no space left on device",
  ],
  [
    "something else has failed after the token was renewed",
    "ERROR : data/a1: expired_access_token/..\nLoad(<data/a1>) returned error, retrying after 720ms: 500\nFatal: damaged",
    "Fatal: damaged",
  ],
  [
    "restic has lost its rclone",
    `rclone: Failed to create file system\nFatal: unable to open: Get "http://localhost/file-1": unexpected EOF`,
    "Failed to create file system",
  ],
])("people read in plain words why a backup fails when %s", (_, stderr, reason) => {
  expect(describeToolFailure(stderr)).toContain(reason);
});

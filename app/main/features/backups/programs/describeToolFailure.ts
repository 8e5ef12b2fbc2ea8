/** What people can do something about. The programs tell of it at length, and after each attempt. */
const knownFailures: [RegExp, string][] = [
  [
    /\b(restic|rclone)( ENOENT|": executable file not found|: not found)/,
    "Backups need the programs restic and rclone, and one is missing here.",
  ],
  [/insufficient_space|storageQuotaExceeded/, "The storage is full."],
  [
    /(expired|invalid)_access_token|Invalid Credentials|token expired/,
    "The storage doesn't let Orvel in any more. Disconnect the account, and connect it again.",
  ],
  [/<data\/\w+> does not exist/, "The storage has lost a part of this backup."],
  [/already locked/, "These backups are in use, maybe on another computer. Try again when that has ended."],
];

/** With which both programs introduce a new attempt. What has failed before may have been overcome since. */
const nextAttempt = /(?:retrying after|Attempt \d+\/\d+ failed).*\n/;

/** From `rclone` about an address. restic says the same of the `rclone` that it runs, whose own reason comes before. */
const unreachable = /\b[A-Z][a-z]+ "https?:(?!\/\/localhost\/)[^"]+": (.+)/;

/** What a program says of its failure comes last. Before that, it may have complained about each file. */
const toldLines = 8;

/** While restic tells its progress to programs, newer versions write their errors for these too. */
function readLine(line: string): string {
  try {
    const { message, error } = JSON.parse(line) as { message?: string; error?: { message?: string } };
    return message ?? error?.message ?? line;
  } catch {
    return line;
  }
}

/** Says why a program has failed, in plain words if these are known, otherwise in its own. */
export function describeToolFailure(stderr: string): string {
  const lastAttempt = stderr.trim().split("\n").map(readLine).join("\n").split(nextAttempt).at(-1)!;
  const known = knownFailures.find(([pattern]) => pattern.test(lastAttempt));
  if (known) return known[1];
  const lastLines = lastAttempt.split("\n").slice(-toldLines).join("\n");
  const [, reason] = unreachable.exec(lastLines) ?? [];
  return reason ? `The storage can't be reached (${reason}).` : lastLines;
}

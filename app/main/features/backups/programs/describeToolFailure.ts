/** What people can do something about. The programs tell of it at length, and after each attempt. */
const knownFailures: [RegExp, string][] = [
  [/insufficient_space|storageQuotaExceeded/, "The storage is full."],
  [
    /(expired|invalid)_access_token|Invalid Credentials/,
    "The storage doesn't let Orvel in any more. Disconnect the account, and connect it again.",
  ],
  [/already locked/, "These backups are in use, maybe on another computer. Try again when that has ended."],
];

/** What a program says of its failure comes last. Before that, it may have complained about each file. */
const toldLines = 8;

/** Says why a program has failed, in plain words if these are known, otherwise in its own. */
export function describeToolFailure(stderr: string): string {
  const lastLines = stderr.trim().split("\n").slice(-toldLines).join("\n");
  const known = knownFailures.find(([pattern]) => pattern.test(stderr));
  const [, reason] = /\b[A-Z][a-z]+ "https?:[^"]+": (.+)/.exec(lastLines) ?? [];
  return known?.[1] ?? (reason ? `The storage can't be reached (${reason}).` : lastLines);
}

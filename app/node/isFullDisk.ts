/** As the system and the programs of sites say it. */
const reasons =
  /ENOSPC|EDQUOT|[Nn]o space left on device|Out of disk space|\berr(or|no) 28\b|\bThe table '.*' is full\b/;

/** Whether this is why something has failed, or its cause. */
export function isFullDisk(error: unknown): boolean {
  if (!(error instanceof Error)) return reasons.test(String(error));
  return reasons.test(error.message) || isFullDisk(error.cause);
}

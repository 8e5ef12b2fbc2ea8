/** As the system and the programs of sites say it. */
const reasons = /ENOSPC|EDQUOT|No space left on device|\berror 28\b/;

/** Whether this is why something has failed. */
export function isFullDisk(reason: string): boolean {
  return reasons.test(reason);
}

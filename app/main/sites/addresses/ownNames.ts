/** The names of a site on this machine, as a part of a pattern in its rules for Apache. Imports write them there. */
export const formatOwnNames = (domain: string): string => `${domain.replaceAll(".", "\\.")}|localhost(?::\\d+)?`;

/** Otherwise the rules would take the site at its new domain for a stranger, and refuse it its own pictures. */
export function moveOwnNames(rules: string, oldDomain: string, newDomain: string): string {
  return rules.replaceAll(formatOwnNames(oldDomain), () => formatOwnNames(newDomain));
}

import { regexPatterns } from "../constants/regexPatterns.ts";

/** The maximum lengths of a name in the domain name system, and of each part between its dots. */
const mostCharacters = 253;
const mostLabelCharacters = 63;

/** Whether this is a valid host name, which is safe in configuration files, the hosts file and file names. */
export function isHostName(text: string): boolean {
  return (
    text.length <= mostCharacters &&
    regexPatterns.hostname.test(text) &&
    text.split(".").every((label) => label.length <= mostLabelCharacters)
  );
}

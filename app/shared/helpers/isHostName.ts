import { regexPatterns } from "../constants/regexPatterns.ts";

/** The maximum length of a name in the domain name system. */
const mostCharacters = 253;

/** Whether this is a valid host name, which is safe in configuration files, the hosts file and file names. */
export function isHostName(text: string): boolean {
  return text.length <= mostCharacters && regexPatterns.hostname.test(text);
}

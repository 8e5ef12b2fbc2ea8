import { regexPatterns } from "../constants/regexPatterns.ts";

/** The most that a name can have in the domain name system. */
const mostCharacters = 253;

/** What passes can stand in a configuration, in the hosts file and in the name of a file. */
export function isHostName(text: string): boolean {
  return text.length <= mostCharacters && regexPatterns.hostname.test(text);
}

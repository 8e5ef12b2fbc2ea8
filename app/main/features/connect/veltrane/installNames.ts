import { installDomains } from "../../../../shared/constants/endpoints.ts";

// These texts become part of commands that run on the hosting platform, so nothing else may reach them.

/** Of an environment on Veltrane. Its SSH users, folder and database have their names from it. */
export function requireInstallName(name: string): string {
  return requireMatch(name, /^[a-z0-9][a-z0-9-]*$/i, "the name of an environment on Veltrane");
}

/** May end with a port. */
export function requireHost(host: string): string {
  return requireMatch(host, /^[a-z0-9][\w.-]*(:\d+)?$/i, "the address of a site");
}

function requireMatch(text: string, pattern: RegExp, meaning: string): string {
  if (!pattern.test(text)) throw new Error(`"${text}" can't be ${meaning}.`);
  return text;
}

export const getInstallHost = (name: string) => `${requireInstallName(name)}.${installDomains.ssh}`;

/** Environments that are new have no domain of their own yet. */
export const getDefaultDomain = (name: string) => `${name}.${installDomains.web}`;

/** A version of a service that sites can run on, at once or after a download. */
export interface AvailableService {
  name: string;
  /** For people. */
  label?: string;
  /** With the build number of its package. */
  version: string;
  binVersion: string;
  /** Only true for what is installed. */
  registered?: boolean;
}

/** By the service's name, then by version, the newest first. */
export type AvailableServices = Record<string, Record<string, AvailableService>>;

/** A version of a service that sites can use, at once or after a download. */
export interface AvailableService {
  name: string;
  /** The name that users see. */
  label?: string;
  /** Includes the build number of the package. */
  version: string;
  binVersion: string;
  /** True only if this version is installed. */
  registered?: boolean;
}

/** By the service's name, then by version, the newest first. */
export type AvailableServices = Record<string, Record<string, AvailableService>>;

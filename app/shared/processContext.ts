export interface ShellPaths {
  /** Holds the application's manifest. */
  appPath: string;
  /** The files that ship beside the application. */
  resourcesPath: string;
  userDataPath: string;
}

export interface MachineInfo {
  id: string | null;
  /** The application's version that last ran on this machine. */
  version?: string;
  /** Linux only: name and release of the distribution. */
  os?: Record<string, string>;
  /** Later settings live in the same record. */
  [member: string]: unknown;
}

export interface UserInfo {
  email?: string;
  tarnwellEmail?: string;
  velEmail?: string;
  hubEmail?: string;
}

export interface ProcessContext {
  shellPaths: ShellPaths;
  machineInfo: MachineInfo;
  orvelVersion: string;
  userInfo: UserInfo;
  /** The user's home folder. */
  homePath: string;
  /** Of each service that ships, by its name. `version` is `binVersion` with the package's build number. */
  preferredVersions: Record<string, { binVersion: string; version: string }>;
}

/**
 * Who and where this process is. The main process fills it first; windows and workers copy it when they start. Until
 * then a member is absent, which shared code must bear.
 */
export const processContext: Partial<ProcessContext> = {};

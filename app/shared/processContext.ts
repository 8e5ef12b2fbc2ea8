export interface ShellPaths {
  /** The folder with the application's manifest. */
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
  /** The stored record may have other members too. */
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
  /** By name, for services that ship. `version` is `binVersion` with the package's build number. */
  preferredVersions: Record<string, { binVersion: string; version: string }>;
}

/**
 * Information about this process, its machine and its user. The main process sets it first; windows and workers copy it
 * when they start. Before that, members are missing, and shared code has to handle this.
 */
export const processContext: Partial<ProcessContext> = {};

// Constants for pushing to and pulling from our hosting platforms. They are stored in site records and histories, and
// sent to the platforms.

export const ConnectDirection = {
  PULL: "pull",
  PUSH: "push",
} as const;
export type ConnectDirection = (typeof ConnectDirection)[keyof typeof ConnectDirection];

/** Environments of a site on Tarnwell. */
export const TarnwellSiteEnvironment = {
  PRODUCTION: "production",
  STAGING: "staging",
} as const;
export type TarnwellSiteEnvironment = (typeof TarnwellSiteEnvironment)[keyof typeof TarnwellSiteEnvironment];

/** Kinds of entries in a file index: ordinary file, folder, symbolic link. */
export const ConnectFileInfoType = {
  ADD: "-",
  MKDIR: "d",
  LN: "l",
} as const;
export type ConnectFileInfoType = (typeof ConnectFileInfoType)[keyof typeof ConnectFileInfoType];

export const ConnectSyncOperation = {
  ADD: "add",
  RM: "rm",
  MKDIR: "mkdir",
  LN: "ln",
} as const;
export type ConnectSyncOperation = (typeof ConnectSyncOperation)[keyof typeof ConnectSyncOperation];

/** What the sync viewer shows for a file on the side that the operation changes. */
export const ConnectInfoStatus = {
  ADD: "Will be added",
  RM: "Will be deleted",
  ABSENT: "---",
  MKDIR: "",
} as const;
export type ConnectInfoStatus = (typeof ConnectInfoStatus)[keyof typeof ConnectInfoStatus];

/** Which of the selected files are transferred: those that are newer on the sending side, or all. */
export const ConnectForceSync = {
  NEWER: "newer",
  FORCE: "force",
} as const;
export type ConnectForceSync = (typeof ConnectForceSync)[keyof typeof ConnectForceSync];

/** The root of a file tree. All other paths in a file index start with it and a slash. */
export const ConnectRootTreeNodePath = ".";

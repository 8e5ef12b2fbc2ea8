export const AddonStatus = {
  INSTALLED: "installed",
  INSTALLING: "installing",
  UNINSTALLED: "uninstalled",
  UNINSTALLING: "uninstalling",
  UPDATING: "updating",
} as const;
export type AddonStatus = (typeof AddonStatus)[keyof typeof AddonStatus];

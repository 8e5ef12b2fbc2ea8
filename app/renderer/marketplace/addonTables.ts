/** The add-ons that only signed-in users can install, by package name. */
export const REQUIRES_ORVEL_ACCOUNT: Readonly<Partial<Record<string, true>>> = {
  "@gettarnwell/orvel-addon-backups": true,
};

/** How much of an add-on works without a connection, by package name. For all others, this is unknown. */
export const OFFLINE_SUPPORT: Readonly<Partial<Record<string, "full" | "partial" | "none">>> = {
  "@gettarnwell/orvel-addon-image-optimizer": "full",
  "@gettarnwell/orvel-addon-broken-link-checker": "full",
  "@gettarnwell/orvel-addon-instant-reload": "full",
  "orvel-addon-xdebug-phpstorm": "full",
  "orvel-addon-xdebug-vscode": "full",
  "orvel-addon-notes": "full",
  "@gettarnwell/orvel-addon-headless": "partial",
  "@gettarnwell/orvel-addon-backups": "none",
};

import { join } from "node:path";

/** What breaks sites on another server: absolute paths of the old one, caches, and plugins of hosting platforms. */
export const serverFiles = [
  ".user.ini",
  ...["cache", "advanced-cache.php", "object-cache.php", "upgrade"].map((name) => join("wp-content", name)),
  ...[
    "mu-plugin.php",
    "veltrane-common",
    "vel-wp-sign-on-plugin",
    "vel-wp-sign-on-plugin.php",
    "veltrane-security-auditor.php",
  ].map((name) => join("wp-content", "mu-plugins", name)),
];

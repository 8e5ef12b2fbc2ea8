import { PathRules } from "./PathRules.ts";

const paths = [
  "_velprivate",
  ".connect-manifest.json",
  ".connect-pull.sql",
  ".connect-push.sql",
  ".envrc",
  ".tw-config.php",
  ".well-known",
  "tarnwell-config",
  "index.php",
  "license.txt",
  "orvel-phpinfo.php",
  "orvel-xdebuginfo.php",
  "readme.html",
  "wp-activate.php",
  "wp-admin",
  "wp-blog-header.php",
  "wp-comments-post.php",
  "wp-config-sample.php",
  "wp-config.php",
  "wp-cron.php",
  "wp-includes",
  "wp-links-opml.php",
  "wp-load.php",
  "wp-login.php",
  "wp-mail.php",
  "wp-settings.php",
  "wp-signup.php",
  "wp-trackback.php",
  "xmlrpc.php",
  "wp-content/upgrade",
  "wp-content/index.php",
  "wp-content/plugins/index.php",
  "wp-content/themes/index.php",
  "wp-content/debug.log",
  "wp-content/mu-plugins/orvel-by-tarnwell-demo-urls.php",
  "wp-content/mu-plugins/orvel-by-tarnwell-live-link-helper.php",
];

const names = [".DS_Store", ".git", ".idea", ".env", ".svn", "node_modules"];

const adminerPages = "orvel-adminer-*.php";

/** What people can't choose for a push or pull, on either side. Ask with `covers`, since it goes with all that is in it. */
export const manifestExcludedFiles = new PathRules([
  ...paths.map((path) => ({ path, type: "relative" as const })),
  ...names.map((path) => ({ path, type: "basename" as const })),
  { path: adminerPages, type: "glob" },
]);

/** The same as patterns of rsync. */
export const manifestExcludePatterns = [...[...paths, adminerPages].map((path) => `/${path}`), ...names];

/** Knows what lies in the folder of a WordPress installation and belongs to WordPress itself, old releases included. */
export class WordPressUtils {
  static readonly coreFiles: ReadonlySet<string> = new Set([
    "index.php",
    "license.txt",
    "readme.html",
    "wp-config.php",
    "wp-activate.php",
    "wp-admin",
    "wp-app.php",
    "wp-atom.php",
    "wp-blog-header.php",
    "wp-comments-post.php",
    "wp-commentsrss2.php",
    "wp-config-sample.php",
    "wp-content",
    "wp-cron.php",
    "wp-feed.php",
    "wp-images",
    "wp-includes",
    "wp-links-opml.php",
    "wp-load.php",
    "wp-login.php",
    "wp-mail.php",
    "wp-pass.php",
    "wp-rdf.php",
    "wp-register.php",
    "wp-rss.php",
    "wp-rss2.php",
    "wp-settings.php",
    "wp-signup.php",
    "wp-trackback.php",
    "wp.php",
    "xmlrpc.php",
  ]);

  /** Takes the name of a file or folder, not a path. */
  static isWordPressCoreFile(name: string): boolean {
    return WordPressUtils.coreFiles.has(name);
  }
}

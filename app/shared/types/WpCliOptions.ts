export interface WpCliOptions {
  /** Only `false` lets WordPress load the site's plugins. */
  skipPlugins?: boolean;
  /** Only `false` lets WordPress load the site's theme. */
  skipThemes?: boolean;
  /** Every failure gives null. */
  ignoreErrors?: boolean;
  env?: Record<string, string>;
}

export interface WpCliOptions {
  /** The site's plugins are not loaded unless this is `false`. */
  skipPlugins?: boolean;
  /** The site's theme is not loaded unless this is `false`. */
  skipThemes?: boolean;
  /** Returns null instead of an error. */
  ignoreErrors?: boolean;
  env?: Record<string, string>;
}

/** A language that WordPress can be installed in. */
export interface WordPressTranslation {
  /** In the language itself. */
  label: string;
  /** As WordPress calls it, such as `de_DE`. */
  value: string;
}

/** A language that WordPress can be installed in. */
export interface WordPressTranslation {
  /** The name of the language, written in that language. */
  label: string;
  /** WordPress's name for the language, such as `de_DE`. */
  value: string;
}

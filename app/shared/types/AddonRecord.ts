/** The manifest of an add-on's package, with all its members, and where the package lies. */
export interface AddonRecord {
  /** The add-on is known by it everywhere. May begin with a scope. */
  name: string;
  /** For people. */
  productName: string;
  /** May end in the package's build number, as in "2.4.43+11". */
  version: string;
  /** The full path of what runs in the main process. */
  main?: string;
  /** The full path of what runs in the main window. */
  renderer?: string;
  /** The range of the application's versions that the add-on asks for. */
  engines?: { "orvel-by-tarnwell"?: string };
  addonDir: string;
  [member: string]: unknown;
}

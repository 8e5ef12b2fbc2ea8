/** The manifest of an add-on's package with all its members, and the path of the package. */
export interface AddonRecord {
  /** Identifies the add-on. May start with a scope. */
  name: string;
  /** The name that users see. */
  productName: string;
  /** May end in the package's build number, as in "2.4.43+11". */
  version: string;
  /** The full path of the script that runs in the main process. */
  main?: string;
  /** The full path of the script that runs in the main window. */
  renderer?: string;
  /** The range of application versions that the add-on requires. */
  engines?: { "orvel-by-tarnwell"?: string };
  addonDir: string;
  [member: string]: unknown;
}

/** The state of a folder that will be used for a site. */
export interface SiteFolderState {
  /** Also true if the folder doesn't exist. */
  isEmpty: boolean;
  /** Whether the folder contains files that only sites of this application have. */
  hasSiteData: boolean;
}

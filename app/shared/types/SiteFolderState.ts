/** What is known of a folder that shall become a site's. */
export interface SiteFolderState {
  /** A folder that isn't there is empty too. */
  isEmpty: boolean;
  /** Holds what only sites of this application have. */
  hasSiteData: boolean;
}

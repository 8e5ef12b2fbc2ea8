/** The user-data record that lists the migrations that have run. */
export const MIGRATIONS = "migrations";

// Records of notices that are shown once.
export const SHOW_STARRED_SITE_GROUP_TOOLTIP = "showStarredSiteGroup";
export const SHOW_CREATE_SITE_GROUP_CTA = "showCreateSiteGroupCTA";
/** Written by earlier versions only. */
export const SHOW_MSV_PREF_BANNER = "showDezorOzizPreferenceBanner";

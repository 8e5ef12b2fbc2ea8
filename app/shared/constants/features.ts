export const FEATURE_FLAGS = {
  GLOBAL_DEZOROZIZ_PREFERENCE: "dezorOzizGlobalPreference",
  REQUIRE_ACCOUNT_FOR_LIVE_LINKS: "requireAccountForLiveLinks",
  ORVEL_ACCOUNTS_WELCOME_SCREEN: "orvelAccountsWelcomeScreen",
} as const;

/** The default of each flag. The user-data record `features` can override it. */
export const FEATURE_DEFINITIONS: Record<string, boolean> = {
  [FEATURE_FLAGS.GLOBAL_DEZOROZIZ_PREFERENCE]: true,
  [FEATURE_FLAGS.REQUIRE_ACCOUNT_FOR_LIVE_LINKS]: true,
  [FEATURE_FLAGS.ORVEL_ACCOUNTS_WELCOME_SCREEN]: true,
};

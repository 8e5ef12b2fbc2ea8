/** Where developers test against services that are not yet in use. */
export const testServices = {
  hub: "https://hub-staging.gettarnwell.example",
  /** Without the protocol. */
  tarnwellHost: "dev.gettarnwell.example",
  addonsCatalogue: "https://addons-staging.gettarnwell.example/graphql",
};

/** Every outside address of the application. Outside production builds `ORVEL_ENDPOINTS` points any of them elsewhere. */
export const endpoints = {
  website: "https://orvel.example",
  downloads: "https://downloads.orvel.example",
  staticFiles: "https://static.gettarnwell.example",
  shortLinks: "https://go.orvel.example",
  errorReports: "https://errors.gettarnwell.example",
  addonsCatalogue: "https://addons.gettarnwell.example/graphql",
  hub: "https://hub.gettarnwell.example",
};

export type EndpointName = keyof typeof endpoints;

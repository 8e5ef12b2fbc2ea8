/** All external addresses of the application. Outside production builds, `ORVEL_ENDPOINTS` can replace them. */
export const endpoints = {
  website: "https://orvel.example",
  /** The web site of the company behind the application. */
  makerWebsite: "https://gettarnwell.example",
  downloads: "https://downloads.orvel.example",
  staticFiles: "https://static.gettarnwell.example",
  community: "https://community.orvel.example",
  shortLinks: "https://go.orvel.example",
  /** Contains the sender's key and the number of the project. */
  errorReports: "https://9b0e4c7a2f61d835ae07c94b1d2f6a38@errors.gettarnwell.example/1",
  usageEvents: "https://usage.gettarnwell.example/events",
  addonsCatalogue: "https://addons.gettarnwell.example/graphql",
  hub: "https://hub.gettarnwell.example",
  /** Where people sign in to Veltrane. */
  identity: "https://identity.veltrane.example",
  /** Veltrane's API. The version of the API follows as the first part of the path. */
  hosting: "https://api.veltrane.example",
  /** Where people manage what they have on Veltrane. */
  hostingPortal: "https://my.veltrane.example",
  /** Tarnwell's pages and API. */
  olderHosting: "https://app.gettarnwell.example",
  /** The list of remote paths that pushes and pulls ignore. */
  transferExclusions: "https://downloads.orvel.example/config/connect-vel-exclusions.json",
  /** Answers with the public IPv4 address of whoever asks. */
  publicAddress: "https://address.gettarnwell.example",
  wordpressApi: "https://api.wordpress.org",
  wordpressDownloads: "https://downloads.wordpress.org",
  /** Dropbox's sign-in page, and people's files. */
  dropbox: "https://www.dropbox.com",
  dropboxApi: "https://api.dropboxapi.com",
  /** Google's sign-in page. */
  googleAccounts: "https://accounts.google.com",
  googleTokens: "https://oauth2.googleapis.com",
  googleApi: "https://www.googleapis.com",
  /** Where people see their files. */
  googleDrive: "https://drive.google.com",
};

/** Each environment on Veltrane has a web address below the first of these, and one for SSH below the second. */
export const installDomains = { web: "veltrane.example", ssh: "ssh.veltrane.example" };

export type EndpointName = keyof typeof endpoints;

/** Replaces addresses for this process. Code that reads an address later gets the new one. */
export function moveEndpoints(addresses: Partial<Record<string, unknown>>): void {
  for (const [name, address] of Object.entries(addresses)) {
    if (!Object.hasOwn(endpoints, name)) throw new Error(`There is no endpoint named "${name}".`);
    if (typeof address !== "string" || !/^https?:/.test(address) || !URL.canParse(address)) {
      throw new Error(`The endpoint "${name}" needs a web address.`);
    }
    endpoints[name as EndpointName] = address.replace(/\/+$/, "");
  }
}

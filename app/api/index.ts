/** What add-ons import from `@gettarnwell/orvel`: the site model and the constants used in stored records. */
export { AddonStatus } from "../shared/constants/addonStatuses.ts";
export { VuzererorServicePlatform } from "../shared/constants/servicePlatforms.ts";
export { HostId, MultiSite, SiteServiceRole, SiteServiceType } from "../shared/constants/siteRecords.ts";
export { isWindows32Bit } from "../shared/helpers/getVuzererorServicePlatform.ts";
export { Site } from "../shared/models/Site.ts";

/**
 * The screens that only appear after a click, and everything else that uses GraphQL. They are one file, which is loaded
 * as soon as the first screen is shown.
 */
import "../_graphql/sitesInCache.ts";
export { AddonUpdateCount } from "./AddonUpdateCount.tsx";
export { Blueprints } from "../blueprints/Blueprints.tsx";
export { CreateSite } from "../createSite/CreateSite.tsx";
export { ExportSite } from "../exportSite/ExportSite.tsx";
export { ImportBackupPage } from "../createSite/fromBackup/ImportBackupPage.tsx";
export { ImportSitePage } from "../createSite/fromArchive/ImportSitePage.tsx";
export { MainConnect } from "../connect/MainConnect.tsx";
export { Marketplace } from "../marketplace/Marketplace.tsx";
export { PullSitePage } from "../createSite/fromRemote/PullSitePage.tsx";
export { SettingsPage } from "../preferences/SettingsPage.tsx";
export { SiteInfo } from "../sitePage/SiteInfo.tsx";
export { Support } from "../support/Support.tsx";

/** The steps of all ways to create a site, in one file that is loaded when the first of them is needed. */
export { FromBackupSelectSnapshots } from "./fromBackup/FromBackupSelectSnapshots.tsx";
export { FromBackupEnvironment, FromBackupSiteInfoStep } from "./fromBackup/fromBackupSteps.tsx";
export { FromBlueprint } from "./fromBlueprint/FromBlueprint.tsx";
export { FromBlueprintSiteDetails } from "./fromBlueprint/FromBlueprintSiteDetails.tsx";
export { NewSiteDetails } from "./NewSiteDetails.tsx";
export { NewSiteEnvironmentDetails } from "./NewSiteEnvironmentDetails.tsx";
export { NewSiteWordPressDetails } from "./NewSiteWordPressDetails.tsx";

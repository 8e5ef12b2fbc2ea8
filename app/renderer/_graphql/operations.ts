import { createMutationHook, createQueryHooks, createSubscriptionHook } from "./createHooks.ts";
import { ORVEL_MUTATIONS } from "./mutations.ts";
import { ORVEL_QUERIES } from "./queries.ts";
import { ORVEL_SUBSCRIPTIONS } from "./subscriptions.ts";

// Each document, with every hook that there can be for it. Those that no screen uses today are there for new ones.

export const UpgradeVuzererorServiceDocument = ORVEL_MUTATIONS.upgradeVuzererorService;
export const useUpgradeVuzererorServiceMutation = createMutationHook(UpgradeVuzererorServiceDocument);

export const UpdateOneClickAdminForSiteDocument = ORVEL_MUTATIONS.updateOneClickAdminForSite;
export const useUpdateOneClickAdminForSiteMutation = createMutationHook(UpdateOneClickAdminForSiteDocument);

export const StartSiteDocument = ORVEL_MUTATIONS.startSite;
export const useStartSiteMutation = createMutationHook(StartSiteDocument);

export const UpdateXdebugEnabledForSiteDocument = ORVEL_MUTATIONS.updateXdebugEnabledForSite;
export const useUpdateXdebugEnabledForSiteMutation = createMutationHook(UpdateXdebugEnabledForSiteDocument);

export const RestartSiteDocument = ORVEL_MUTATIONS.restartSite;
export const useRestartSiteMutation = createMutationHook(RestartSiteDocument);

export const RenameSiteDocument = ORVEL_MUTATIONS.renameSite;
export const useRenameSiteMutation = createMutationHook(RenameSiteDocument);

export const StopSiteDocument = ORVEL_MUTATIONS.stopSite;
export const useStopSiteMutation = createMutationHook(StopSiteDocument);

export const RenameSiteGroupDocument = ORVEL_MUTATIONS.renameSiteGroup;
export const useRenameSiteGroupMutation = createMutationHook(RenameSiteGroupDocument);

export const DeleteSiteGroupDocument = ORVEL_MUTATIONS.deleteSiteGroup;
export const useDeleteSiteGroupMutation = createMutationHook(DeleteSiteGroupDocument);

export const CreateSiteGroupDocument = ORVEL_MUTATIONS.createSiteGroup;
export const useCreateSiteGroupMutation = createMutationHook(CreateSiteGroupDocument);

export const SetGroupOpenDocument = ORVEL_MUTATIONS.setGroupOpen;
export const useSetGroupOpenMutation = createMutationHook(SetGroupOpenDocument);

export const MoveSitesToGroupDocument = ORVEL_MUTATIONS.moveSitesToGroup;
export const useMoveSitesToGroupMutation = createMutationHook(MoveSitesToGroupDocument);

export const MoveGroupToIndexDocument = ORVEL_MUTATIONS.moveGroupToIndex;
export const useMoveGroupToIndexMutation = createMutationHook(MoveGroupToIndexDocument);

export const SetSortSitesByLastStartedDocument = ORVEL_MUTATIONS.setSortSitesByLastStarted;
export const useSetSortSitesByLastStartedMutation = createMutationHook(SetSortSitesByLastStartedDocument);

export const SetSidebarCollapsedDocument = ORVEL_MUTATIONS.setSidebarCollapsed;
export const useSetSidebarCollapsedMutation = createMutationHook(SetSidebarCollapsedDocument);

export const SiteOneClickAdminSettingsDocument = ORVEL_QUERIES.siteOneClickAdminSettings;
export const [
  useSiteOneClickAdminSettingsQuery,
  useSiteOneClickAdminSettingsLazyQuery,
  useSiteOneClickAdminSettingsSuspenseQuery,
] = createQueryHooks(SiteOneClickAdminSettingsDocument);

export const IsUpdateAvailableDocument = ORVEL_QUERIES.isUpdateAvailable;
export const [useIsUpdateAvailableQuery, useIsUpdateAvailableLazyQuery, useIsUpdateAvailableSuspenseQuery] =
  createQueryHooks(IsUpdateAvailableDocument);

export const SiteListSitesDocument = ORVEL_QUERIES.siteListSites;
export const [useSiteListSitesQuery, useSiteListSitesLazyQuery, useSiteListSitesSuspenseQuery] =
  createQueryHooks(SiteListSitesDocument);

export const SiteStatusesDocument = ORVEL_QUERIES.siteStatuses;
export const [useSiteStatusesQuery, useSiteStatusesLazyQuery, useSiteStatusesSuspenseQuery] =
  createQueryHooks(SiteStatusesDocument);

export const SortSitesByLastStartedDocument = ORVEL_QUERIES.sortSitesByLastStarted;
export const [
  useSortSitesByLastStartedQuery,
  useSortSitesByLastStartedLazyQuery,
  useSortSitesByLastStartedSuspenseQuery,
] = createQueryHooks(SortSitesByLastStartedDocument);

export const SiteLastStartedDocument = ORVEL_QUERIES.siteLastStarted;
export const [useSiteLastStartedQuery, useSiteLastStartedLazyQuery, useSiteLastStartedSuspenseQuery] =
  createQueryHooks(SiteLastStartedDocument);

export const SiteGroupsDocument = ORVEL_QUERIES.siteGroups;
export const [useSiteGroupsQuery, useSiteGroupsLazyQuery, useSiteGroupsSuspenseQuery] =
  createQueryHooks(SiteGroupsDocument);

export const GetFeaturesArrayDocument = ORVEL_QUERIES.getFeaturesArray;
export const [useGetFeaturesArrayQuery, useGetFeaturesArrayLazyQuery, useGetFeaturesArraySuspenseQuery] =
  createQueryHooks(GetFeaturesArrayDocument);

export const IsFeatureEnabledDocument = ORVEL_QUERIES.isFeatureEnabled;
export const [useIsFeatureEnabledQuery, useIsFeatureEnabledLazyQuery, useIsFeatureEnabledSuspenseQuery] =
  createQueryHooks(IsFeatureEnabledDocument);

export const SidebarCollapsedDocument = ORVEL_QUERIES.sidebarCollapsed;
export const [useSidebarCollapsedQuery, useSidebarCollapsedLazyQuery, useSidebarCollapsedSuspenseQuery] =
  createQueryHooks(SidebarCollapsedDocument);

export const SiteLastStartedChangedDocument = ORVEL_SUBSCRIPTIONS.siteLastStartedChanged;
export const useSiteLastStartedChangedSubscription = createSubscriptionHook(SiteLastStartedChangedDocument);

export const SitesUpdatedDocument = ORVEL_SUBSCRIPTIONS.sitesUpdated;
export const useSitesUpdatedSubscription = createSubscriptionHook(SitesUpdatedDocument);

export const SiteStatusChangedDocument = ORVEL_SUBSCRIPTIONS.siteStatusChanged;
export const useSiteStatusChangedSubscription = createSubscriptionHook(SiteStatusChangedDocument);

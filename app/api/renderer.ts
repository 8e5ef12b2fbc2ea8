import "../renderer/_graphql/sitesInCache.ts";
import { $root } from "../renderer/_stores/RootStore.ts";

// What add-ons in windows import from `@gettarnwell/orvel/renderer`. These are the window's own objects, not copies.
export { gql } from "@apollo/client";
export { ipcAsync } from "../renderer/_helpers/ipcAsync.ts";
export { confirm } from "../renderer/_modals/confirm.tsx";
export { BannerStoreDomain } from "../renderer/_stores/BannerStore.ts";
export { orvelClient as orvelGraphQLClient } from "../renderer/_graphql/orvelClient.ts";
export { useOrvelSitesSubs } from "../renderer/_graphql/useOrvelSitesSubs.ts";
export { hostingApi } from "../shared/hostingApi/hostingApi.ts";
export { sendIPCEvent } from "../shared/ipc/sendIPCEvent.ts";
export const { $hub, $offline } = $root;

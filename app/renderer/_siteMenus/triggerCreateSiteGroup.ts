declare global {
  interface WindowEventMap {
    createSiteGroup: CustomEvent<{ siteIds: readonly string[] }>;
  }
}

/** Opens the field for a new group's name at the top of the sidebar. The new group takes the sites. */
export function triggerCreateSiteGroup(siteIds: readonly string[] = []): void {
  window.dispatchEvent(new CustomEvent("createSiteGroup", { detail: { siteIds } }));
}

import { expect, test } from "vitest";
import { HooksMain } from "./HooksMain.ts";
import { type ContentHooks, HooksRenderer } from "./HooksRenderer.ts";

declare module "./HooksRenderer.ts" {
  interface ContentHooks {
    "test:site": [site: { id: string }];
    "test:nowhere": [];
  }
}

test("content comes by priority, then as it was registered, without what has nothing to show", () => {
  const add = (text: unknown, priority?: number) =>
    HooksRenderer.addContent("test:site", () => text as string, priority);
  add("late", 20);
  add("first");
  add(null);
  add("second");
  HooksRenderer.addContent(
    "test:site",
    function early(this: unknown, site: { id: string }) {
      return this === HooksRenderer && site.id;
    },
    5,
  );
  expect(HooksRenderer.doContent("test:site", { id: "a1" })).toEqual(["a1", "first", "second", "late"]);
  expect(HooksRenderer.doContent("test:nowhere")).toEqual([]);
});

test("what fails in a window is left out, and the rest stays", () => {
  const fail = () => {
    throw new Error("no ink");
  };
  HooksRenderer.addContent("SitesSidebar_SiteList", fail);
  HooksRenderer.addContent("SitesSidebar_SiteList", () => "list");
  HooksRenderer.addFilter("allowedSiteOverlayStatuses", (statuses) => [...statuses, "first"]);
  HooksRenderer.addFilter("allowedSiteOverlayStatuses", fail);
  HooksRenderer.addFilter("allowedSiteOverlayStatuses", () => undefined as never);
  HooksRenderer.addFilter("allowedSiteOverlayStatuses", (statuses) => [...statuses, "last"]);
  expect(HooksRenderer.doContent("SitesSidebar_SiteList")).toEqual(["list"]);
  expect(HooksRenderer.applyFilters("allowedSiteOverlayStatuses", [])).toEqual(["first", "last"]);
});

test.each([
  ["siteInfo:phpVersion:8.2.29:after", "SiteInfoEnvironmentPHP[8.2.29][after]"],
  ["siteInfo:webServer:nginx:1.26:after", "SiteInfoEnvironmentWebServer[nginx][1.26:after]"],
  ["SiteInfoUtilities_TableList", "SiteInfoTools_TableList"],
  ["SiteInfoUtilities", "SiteInfoTools_TableList"],
  ["routesMain:after", "routes[main]:after"],
  ["routesRoot", "routesRoot"],
])("content added as %s is found as %s", (name, presentName) => {
  HooksRenderer.addContent(name, () => name);
  expect(HooksRenderer.doContent(presentName as keyof ContentHooks)).toContain(name);
});

test("a window's filters are those of the shared code", () => {
  HooksRenderer.addFilter("siteUrl", (url) => `${url}/start`);
  expect(HooksMain.applyFilters("siteUrl", "http://shop.local", {} as never)).toBe("http://shop.local/start");
});

import { afterAll, expect, test, vi } from "vitest";

vi.stubGlobal("window", { desktopShell: { context: { newSiteDefaults: { environment: "custom" } } } });
afterAll(() => vi.unstubAllGlobals());

test.each([
  ["preferred", "custom"],
  [undefined, "custom"],
  ["tarnwell", "tarnwell"],
])("with the environment %j a site gets %j", async (environment, expected) => {
  const { updateSiteSettings } = await import("./updateSiteSettings.ts");
  let state: object = { siteSettings: { siteName: "Shop" } };
  const holder = {
    setState: (update: (last: never) => object, onUpdated: () => void) => {
      state = update(state as never);
      onUpdated();
    },
  };
  await updateSiteSettings.call(holder, { environment });
  expect(state).toEqual({ siteSettings: { siteName: "Shop", environment: expected } });
});

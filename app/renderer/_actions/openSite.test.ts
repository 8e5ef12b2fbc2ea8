import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { connectSiteRegistry } from "../../shared/models/Site.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { openSite, openSiteAdmin } from "./openSite.ts";

/** The main process's replies by channel. A request on any other channel fails. */
let answers: Record<string, unknown>;
let opened: string[];

beforeEach(() => {
  opened = [];
  answers = { "browserService:launch": null, "oneClickAdmin:issueKey": "k1" };
  const listeners = new Map<string, (event: object, answer: unknown) => void>();
  vi.stubGlobal("window", {
    desktopShell: {
      on: (channel: string, listener: () => void) => {
        listeners.set(channel, listener);
        return () => listeners.delete(channel);
      },
      send: (channel: string, { successReplyChannel, errorReplyChannel }: ReplyChannels, argument: string) => {
        if (channel === "browserService:launch") opened.push(argument);
        if (channel in answers) listeners.get(successReplyChannel)?.({}, answers[channel]);
        else listeners.get(errorReplyChannel)?.({}, { message: "No." });
      },
    },
  });
  connectSiteRegistry((id) => {
    const oneClickAdminID = id === "own" ? 7 : undefined;
    return { id, name: id, domain: `${id}.local`, path: "~", services: {}, oneClickAdminID } as SiteJSON;
  });
});
afterEach(() => vi.unstubAllGlobals());

test("a site opens on the protocol that WordPress names, or else without encryption", async () => {
  for (const answer of ["HTTPS://shop.local \n", "http://shop.local", "", null]) {
    answers["wpCli:run"] = answer;
    await openSite("shop", "sidebar");
  }
  delete answers["wpCli:run"];
  await openSite("shop", "sidebar");
  const plain = "http://shop.local";
  expect(opened).toEqual(["https://shop.local", plain, plain, plain, plain]);
});

test("at its own port, a site opens without encryption, whatever WordPress names", async () => {
  vi.stubGlobal("localhostRouting", true);
  answers["wpCli:run"] = "https://shop.local";
  const services = { nginx: { role: "http", ports: { HTTP: [10003] } } } as unknown as SiteJSON["services"];
  connectSiteRegistry((id) => ({ id, name: id, domain: `${id}.local`, path: "~", services }));
  await openSite("shop", "sidebar");
  await openSiteAdmin("shop", "sidebar");
  expect(opened).toEqual(["http://localhost:10003", "http://localhost:10003/wp-admin/"]);
});

test("whoever clicks again before a site has opened gets one tab", async () => {
  await Promise.all([openSite("shop", "sidebar"), openSite("shop", "overview"), openSite("blog", "sidebar")]);
  expect(opened).toEqual(["http://shop.local", "http://blog.local"]);
});

test("the dashboard opens with its administrator's key, which stays on the site's own host", async () => {
  HooksRenderer.addFilter("openSiteAdminUrl", (address, { name }) =>
    name === "public" ? "https://x.example" : address,
  );
  HooksRenderer.addFilter("openSiteAdminUrl", (address, { id }) => (id === "own" ? `${address}?page=a%20b` : address));
  await openSiteAdmin("shop", "open-admin");
  await openSiteAdmin("own", "open-admin");
  connectSiteRegistry((id) => ({ id, name: "public", domain: "own.local", oneClickAdminID: 7 }) as SiteJSON);
  await openSiteAdmin("other", "open-admin");
  delete answers["oneClickAdmin:issueKey"];
  connectSiteRegistry((id) => ({ id, name: id, domain: "own.local", oneClickAdminID: 7 }) as SiteJSON);
  await openSiteAdmin("late", "open-admin");
  expect(opened).toEqual([
    "http://shop.local/wp-admin/",
    "http://own.local/wp-admin/?page=a+b&orvelwp_auto_login=7&orvelwp_auto_login_key=k1",
    "https://x.example",
    "http://own.local/wp-admin/",
  ]);
});

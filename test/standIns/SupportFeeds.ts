import { type Routes, sendJson, StandIn } from "./StandIn.ts";

/** What the support page shows of the web site and of the forum. */
export class SupportFeeds extends StandIn {
  banner: unknown = { enableBanner: "false" };
  helpDocs: unknown = [{ title: "Your first site", url: "https://docs.example/first-site" }];
  topTopics: unknown = { users: [], topic_list: { topics: [] } };
  readonly routes: Routes = {
    "GET website/wp-json/orvel-app-content/v1/support-banner": () => sendJson(this.banner),
    "GET website/wp-json/orvel-app-content/v1/help-docs": () => sendJson(this.helpDocs),
    "GET community/top/monthly.json": () => sendJson(this.topTopics),
  };
}

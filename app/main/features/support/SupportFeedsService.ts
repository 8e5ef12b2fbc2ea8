import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { SitesFloor } from "../../sites/SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "httpGateway">;

const feeds = {
  banner: () => `${endpoints.website}/wp-json/orvel-app-content/v1/support-banner`,
  helpDocs: () => `${endpoints.website}/wp-json/orvel-app-content/v1/help-docs`,
  topTopics: () => `${endpoints.community}/top/monthly.json?ascending=false`,
};

export type SupportFeed = keyof typeof feeds;

/**
 * Reads what the web site and the forum have for the support page. The page can't do so itself, because a browser
 * shows it the answers only if those servers allow it.
 */
export class SupportFeedsService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    this.#services.addIpcAsyncListener("supportPage:readFeed", (feed) => this.readFeed(feed));
  }

  /** Returns null if the server refuses. */
  async readFeed(feed: SupportFeed): Promise<unknown> {
    const response = await this.#services.httpGateway.request(feeds[feed]());
    return response.ok ? await response.json() : null;
  }
}

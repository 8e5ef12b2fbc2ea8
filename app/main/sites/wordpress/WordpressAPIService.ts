import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { WordPressTranslation } from "../../../shared/types/WordPressTranslation.ts";
import type { SitesFloor } from "../SitesFloor.ts";

type Collaborators = Pick<SitesFloor, "addIpcAsyncListener" | "httpGateway" | "orvelLogger">;

const english: WordPressTranslation = { label: "English (United States)", value: "en_US" };
const anHourMs = 3_600_000;

/** Knows the languages that WordPress can be installed in. */
export class WordpressAPIService {
  readonly #services: Collaborators;
  readonly #logger: Logger;
  translations: WordPressTranslation[] = [];
  /** When the last answer came. */
  lastFetchTime: number | undefined;

  constructor(services: Collaborators) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "WordPressAPIService" });
  }

  listen(): void {
    this.#services.addIpcAsyncListener("getWordpressTranslations", () => this.getWordpressTranslations());
  }

  /** English alone when WordPress.org can't be reached. */
  async getWordpressTranslations(): Promise<WordPressTranslation[]> {
    if (this.lastFetchTime !== undefined && Date.now() - this.lastFetchTime < anHourMs) return this.translations;
    this.translations = [english];
    const url = `${endpoints.wordpressApi}/translations/core/1.0/`;
    this.#logger.info(`Fetching available WP Core Translations from ${url}`);
    try {
      const answer = await this.#services.httpGateway.jsonRequest(url, { timeout: 25_000 }, 12 * anHourMs);
      const { translations } = answer as { translations: { native_name: string; language: string }[] };
      const others = translations.map(({ native_name, language }) => ({ label: native_name, value: language }));
      this.translations = [english, ...others].sort((first, second) => first.label.localeCompare(second.label));
      this.lastFetchTime = Date.now();
    } catch (error) {
      this.#logger.error("The languages of WordPress could not be fetched.", { error });
    }
    return this.translations;
  }
}

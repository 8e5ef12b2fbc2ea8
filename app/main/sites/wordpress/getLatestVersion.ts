/*
 * Turns the answer of the version check into a version and the address of its tar.gz archive. The
 * first offer counts, and an empty list of offers makes the call reject.
 */
import { endpoints } from "../../../shared/constants/endpoints.ts";
import type { HttpGateway } from "../../platform/http/HttpGateway.ts";

export interface WordPressRelease {
  version: string;
  /** The address of the archive. */
  download: string;
}

/** Asks WordPress.org for the newest release in a language. */
export async function getLatestVersion(
  httpGateway: Pick<HttpGateway, "jsonRequest">,
  language: string,
): Promise<WordPressRelease> {
  const url = `${endpoints.wordpressApi}/core/version-check/1.7/?locale=${encodeURIComponent(language)}`;
  const { offers } = (await httpGateway.jsonRequest(url, { timeout: 25_000 })) as { offers: [WordPressRelease] };
  const [{ version, download }] = offers;
  // An address that does not end in .zip stays as it is.
  return { version, download: download.replace(/\.zip$/, ".tar.gz") };
}

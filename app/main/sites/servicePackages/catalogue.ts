import { endpoints } from "../../../shared/constants/endpoints.ts";
import { isOrvelBeta } from "../../../shared/helpers/buildChannel.ts";
import type { AvailableService } from "../../../shared/types/AvailableService.ts";
import { HttpGateway } from "../../platform/http/HttpGateway.ts";
import type { SitesFloor } from "../SitesFloor.ts";

/** A packed folder. */
export interface ServiceArchive {
  /** Bytes. */
  size: number;
  url: string;
  md5Hash?: string;
}

/** A service package that can be downloaded: itself, and apart from it the programs for each platform. */
export interface CatalogueService extends AvailableService, ServiceArchive {
  label: string;
  registered?: undefined;
  bins: Partial<Record<string, ServiceArchive>>;
  /** The versions of the application that the package runs on. */
  engines?: Record<string, string>;
  /** From then on it is not offered any more. */
  endOfLife?: string;
}

const catalogueFiles: Partial<Record<string, string>> = {
  stable: "site-services-v2.json",
  beta: "site-services-v2.beta.json",
  test: "site-services-v2.test.json",
};
const fetchTimeoutMs = 5000;
const maxAgeMs = 10 * 60_000;

/** Everything in the maker's catalogue of service packages. */
export async function fetchCatalogue({
  httpGateway = new HttpGateway({}),
  userData,
}: Partial<Pick<SitesFloor, "httpGateway" | "userData">>): Promise<CatalogueService[]> {
  const defaults = { mode: isOrvelBeta() ? "beta" : "stable" };
  const { mode } = userData?.get("site-services", defaults) ?? defaults;
  const url = `${endpoints.staticFiles}/orvel-vuzereror-services/${catalogueFiles[mode] ?? catalogueFiles.stable}`;
  const catalogue = await httpGateway.jsonRequest(url, { timeout: fetchTimeoutMs }, maxAgeMs);
  const services = Object.values(catalogue as Record<string, object>).flatMap((versions) => Object.values(versions));
  services.forEach(checkService);
  return services as CatalogueService[];
}

/** Name and version become the name of a folder. */
function checkService(service: Partial<CatalogueService> | null): void {
  const folderName = `${service?.name}-${service?.version}`;
  if (!/^[a-z\d]+-\d+\.\d+\.\d+(\+\d+)?$/i.test(folderName) || typeof service?.bins !== "object") {
    throw new Error(`The catalogue holds a service that can't be used: ${folderName}`);
  }
}

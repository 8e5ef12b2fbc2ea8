import { createReadStream } from "node:fs";
import { type Answer, type ReceivedRequest, type Routes, sendJson, StandIn } from "./StandIn.ts";

/** An add-on as the catalogue describes it. Most queries ask for fewer members than it has. */
interface CatalogueAddon {
  slug: string;
  [member: string]: unknown;
}

/** Windows ask it themselves, so it has to allow that. */
const headers = { "access-control-allow-origin": "*", "access-control-allow-headers": "*" };

/** The catalogue of add-ons, and their packages. */
export class AddonsCatalogue extends StandIn {
  addons: CatalogueAddon[] = [];
  readonly routes: Routes = {
    "OPTIONS addonsCatalogue/": () => ({ status: 204, headers }),
    "POST addonsCatalogue/": (request) => this.#answerQuery(request),
  };

  /** Offers the archive for download and returns its address. */
  offerPackage(name: string, archivePath: string): string {
    this.routes[`GET addonsCatalogue/${name}.tgz`] = () => ({ body: createReadStream(archivePath) });
    return `${this.addresses.addonsCatalogue}/${name}.tgz`;
  }

  /** Adds an add-on with all that its page shows. */
  addAddon(name: string, version: string, more: object = {}): void {
    const slug = name.toLowerCase().replaceAll(" ", "-");
    const downloadUrl = `${this.addresses.addonsCatalogue}/${slug}.tgz`;
    this.addons.push({
      slug,
      name,
      npmPackageName: slug,
      excerpt: `What ${name} does.`,
      type: { name: "Add-on" },
      developer: { name: "Paper Lantern", addonsCount: 1 },
      details: { homepage: "https://lantern.example", overview: "Made with **care**." },
      releases: [
        { id: "1", version, orvelRequirement: ">=1.0.0", downloadUrl, date: "2020-01-01", changelog: "First." },
      ],
      ...more,
    });
  }

  /** The application asks for all, or for one by its slug. */
  #answerQuery({ body }: ReceivedRequest): Answer {
    const { slug } = (JSON.parse(body) as { variables?: { slug?: string } }).variables ?? {};
    const data =
      slug === undefined
        ? { addons: this.addons }
        : { addon: this.addons.find((addon) => addon.slug === slug) ?? null };
    const answer = sendJson({ data });
    return { ...answer, headers: { ...answer.headers, ...headers } };
  }
}

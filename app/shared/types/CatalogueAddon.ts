/** A release of an add-on, as the online catalogue describes it. Queries return only the members that they ask for. */
export interface CatalogueRelease {
  id: string;
  version: string;
  /** The range of application versions that this release works with. */
  orvelRequirement: string | null;
  downloadUrl: string;
  /** The archive's SHA-256 hash as hexadecimal digits. The catalogue doesn't have it for all releases. */
  sha256?: string;
  /** The latest application version that this release was tested with. */
  testedUpTo: string | null;
  /** Markdown. Anyone can write it, so never show it as HTML. */
  changelog: string | null;
  date: string;
}

interface Picture {
  original: string | null;
}

/** An add-on, as the online catalogue describes it. Queries return only the members that they ask for. */
export interface CatalogueAddon {
  /** Identifies the add-on in the catalogue and in the addresses of its pages. */
  slug: string;
  /** The name in the manifest of the add-on's package. */
  npmPackageName: string;
  /** The name that users see. */
  name: string;
  /** Hexadecimal digits, with or without "#". */
  color: string | null;
  excerpt: string | null;
  verified: boolean | null;
  avatar: Picture | null;
  developer: { name: string; addonsCount: number; avatar: Picture | null } | null;
  type: { name: string } | null;
  categories: { name: string }[] | null;
  collaborators: { name: string; avatar: Picture | null }[] | null;
  /** Authors write these, so check the addresses before you link to them. `overview` is Markdown. */
  details: {
    homepage: string | null;
    license: string | null;
    support: string | null;
    repository: string | null;
    overview: string | null;
  } | null;
  /** Newest first. */
  releases: CatalogueRelease[];
}

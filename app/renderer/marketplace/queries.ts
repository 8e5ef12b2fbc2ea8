import { gql, type TypedDocumentNode } from "@apollo/client";
import type { CatalogueAddon, CatalogueRelease } from "../../shared/types/CatalogueAddon.ts";

// The slug comes from an address, so it is always a variable and never part of the query text.

/** What is needed to install the latest release. */
export type LatestRelease = Pick<CatalogueRelease, "version" | "orvelRequirement" | "downloadUrl">;

/** All add-ons with their latest release. */
export const ADDONS_QUERY: TypedDocumentNode<{
  addons: (Pick<CatalogueAddon, "slug" | "npmPackageName"> & { releases: LatestRelease[] })[];
}> = gql`
  {
    addons {
      slug
      npmPackageName
      releases(limit: 1) {
        version
        orvelRequirement
        downloadUrl
      }
    }
  }
`;

export type LibraryAddon = Pick<
  CatalogueAddon,
  "color" | "excerpt" | "slug" | "name" | "verified" | "avatar" | "type"
> & { developer: Pick<NonNullable<CatalogueAddon["developer"]>, "name"> | null };

/** All add-ons as the library shows them. */
export const ADDONS_COMMUNITY_QUERY: TypedDocumentNode<{ addons: LibraryAddon[] }> = gql`
  {
    addons {
      color
      excerpt
      slug
      name
      verified
      avatar {
        original
      }
      developer {
        name
      }
      type {
        name
      }
    }
  }
`;

/** The release notes of one add-on. */
export const ADDONS_BY_SLUG_QUERY: TypedDocumentNode<
  { addon: { releases: Pick<CatalogueRelease, "changelog" | "date" | "id" | "version">[] } | null },
  { slug: string }
> = gql`
  query ($slug: String!) {
    addon(slug: $slug) {
      releases {
        changelog
        date
        id
        version
      }
    }
  }
`;

export type AddonPageRecord = Omit<CatalogueAddon, "slug" | "releases"> & {
  releases: (LatestRelease & Pick<CatalogueRelease, "testedUpTo">)[];
};

/** One add-on with its latest release, for its page. Null if the catalogue doesn't know it. */
export const MARKETPLACE_PAGE_ADDON_BY_SLUG_QUERY: TypedDocumentNode<
  { addon: AddonPageRecord | null },
  { slug: string }
> = gql`
  query ($slug: String!) {
    addon(slug: $slug) {
      color
      excerpt
      name
      npmPackageName
      verified
      avatar {
        original
      }
      categories {
        name
      }
      collaborators {
        name
        avatar {
          original
        }
      }
      details {
        homepage
        license
        support
        repository
        overview
      }
      developer {
        addonsCount
        name
        avatar {
          original
        }
      }
      type {
        name
      }
      releases(limit: 1) {
        testedUpTo
        version
        downloadUrl
        orvelRequirement
      }
    }
  }
`;

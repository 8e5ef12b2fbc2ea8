import { gql, type TypedDocumentNode } from "@apollo/client";

interface AddonRelease {
  version: string;
  /** A range of the application's versions. */
  orvelRequirement: string;
  downloadUrl: string;
}

/** All add-ons with their latest release. */
export const ADDONS_QUERY: TypedDocumentNode<{
  addons: { slug: string; npmPackageName: string; releases: AddonRelease[] }[];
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

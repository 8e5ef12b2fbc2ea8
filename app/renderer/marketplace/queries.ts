import { gql, type TypedDocumentNode } from "@apollo/client";

interface AddonRelease {
  version: string;
  /** The range of application versions that this release works with. */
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

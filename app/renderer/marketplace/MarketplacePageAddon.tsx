import { useQuery } from "@apollo/client/react";
import { use } from "react";
import type { RouteComponentProps } from "react-router-dom";
import { AddonsContext } from "../_stores/AddonsContext.ts";
import { addonServiceClient } from "./addonServiceClient.ts";
import { CatalogueAddonPage } from "./CatalogueAddonPage.tsx";
import { MarketplacePage } from "./MarketplacePage.tsx";
import { MarketplaceQueryError } from "./MarketplaceQueryError.tsx";
import { MarketplaceQueryLoader } from "./MarketplaceQueryLoader.tsx";
import { PackagedAddonPage } from "./PackagedAddonPage.tsx";
import { MARKETPLACE_PAGE_ADDON_BY_SLUG_QUERY } from "./queries.ts";

/** The page of one add-on. If the catalogue doesn't know it, the page shows what the installed package says. */
export function MarketplacePageAddon({ match }: RouteComponentProps<{ slug: string }>) {
  const slug = encodeSlug(match.params.slug);
  const { visibleAddons } = use(AddonsContext);
  const { data, loading, error, refetch } = useQuery(MARKETPLACE_PAGE_ADDON_BY_SLUG_QUERY, {
    client: addonServiceClient,
    variables: { slug },
  });

  if (data?.addon && !loading) return <CatalogueAddonPage slug={slug} addon={data.addon} />;
  const name = decodeURIComponent(slug);
  const installed = data && visibleAddons.find((addon) => addon.slug === name || addon.name === name);
  if (installed && !loading) return <PackagedAddonPage addon={installed} />;
  return (
    <MarketplacePage>
      {loading ? (
        <MarketplaceQueryLoader />
      ) : (
        <MarketplaceQueryError error={error} refetch={refetch} trackRole={error ? "Addon1" : "Addon2"} />
      )}
    </MarketplacePage>
  );
}

/** Returns the slug as it stands in the address. The router has decoded it, except for `/` and similar characters. */
function encodeSlug(slug: string): string {
  return encodeURI(slug).replace(/%25(?=2[346BCF]|3[ABDF]|40)/gi, "%");
}

import { useQuery } from "@apollo/client/react";
import { routes } from "../../shared/constants/routes.ts";
import { addonServiceClient } from "./addonServiceClient.ts";
import { MarketplaceCard } from "./MarketplaceCard.tsx";
import { MarketplaceCardContainer } from "./MarketplaceCardContainer.tsx";
import { MarketplaceQueryError } from "./MarketplaceQueryError.tsx";
import { MarketplaceQueryLoader } from "./MarketplaceQueryLoader.tsx";
import { ADDONS_COMMUNITY_QUERY } from "./queries.ts";

/** All add-ons of the catalogue, in its order. */
export function MarketplacePageHomeCommunity() {
  const { data, loading, error, refetch } = useQuery(ADDONS_COMMUNITY_QUERY, { client: addonServiceClient });
  if (loading) return <MarketplaceQueryLoader />;
  if (!data) return <MarketplaceQueryError error={error} refetch={refetch} trackRole="Community" />;
  return (
    <MarketplaceCardContainer>
      {data.addons.map(({ slug, name, developer, avatar, color, excerpt, type }) => (
        <MarketplaceCard
          key={slug}
          addonName={name}
          addonDeveloper={developer?.name}
          addonIconPath={avatar?.original}
          addonBackgroundColor={color}
          addonDescription={excerpt}
          addonType={type?.name}
          to={routes.ADDONS_SINGLE.replace(":slug", () => slug)}
        />
      ))}
    </MarketplaceCardContainer>
  );
}

import { ChevronRight } from "lucide-react";
import type { ReactNode } from "react";
import { Link } from "react-router-dom";
import { routes } from "../../shared/constants/routes.ts";
import { Icon } from "../_components/Icon.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./AddonPage.module.css";
import { AddonPicture, type AddonPictureProps } from "./AddonPicture.tsx";
import { MarketplacePage } from "./MarketplacePage.tsx";

interface AddonPageLayoutProps {
  name: string;
  type: string | undefined;
  developer: string | undefined;
  picture: AddonPictureProps;
  banner?: ReactNode;
  /** Stands below the picture. */
  side: ReactNode;
  children: ReactNode;
}

export function AddonPageLayout({ name, type, developer, picture, banner, side, children }: AddonPageLayoutProps) {
  return (
    <MarketplacePage
      top={
        <>
          <nav className={styles.path} aria-label="Breadcrumb">
            <Link to={routes.ADDONS_LISTINGS}>Add-ons</Link>
            <Icon of={ChevronRight} size={14} />
            <Text tag="span" ellipsis>
              {name}
            </Text>
          </nav>
          {banner}
        </>
      }
    >
      <div className={styles.columns}>
        <aside className={styles.side}>
          <AddonPicture {...picture} large />
          {side}
        </aside>
        <article className={styles.main}>
          {type && <Text dimmed>{type}</Text>}
          <Title tag="h1" size="extra-large">
            {name}
          </Title>
          {developer && <Text dimmed>by {developer}</Text>}
          {children}
        </article>
      </div>
    </MarketplacePage>
  );
}

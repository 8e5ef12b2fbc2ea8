import type { ReactNode } from "react";
import { Link } from "react-router-dom";
import { Text } from "../_components/text/Text.tsx";
import { AddonPicture } from "./AddonPicture.tsx";
import styles from "./MarketplaceCard.module.css";

interface MarketplaceCardProps {
  /** Vertical cards show what there is. Horizontal ones are rows with controls, for what is installed. */
  direction?: "vertical" | "horizontal";
  addonName: string;
  addonDeveloper?: string | undefined;
  addonVersion?: string | undefined;
  addonIconPath?: string | null | undefined;
  addonBackgroundColor?: string | null | undefined;
  /** Only in vertical cards. */
  addonDescription?: string | null | undefined;
  /** Only in vertical cards. */
  addonType?: string | undefined;
  /** The route of the add-on's page. */
  to?: string | undefined;
  /** The controls of a horizontal card. */
  children?: ReactNode;
}

export function MarketplaceCard(props: MarketplaceCardProps) {
  const { direction = "vertical", addonName, addonDeveloper, addonVersion, to, children } = props;
  const byline = [addonDeveloper && `by ${addonDeveloper}`, addonVersion && `v${addonVersion}`].filter(Boolean);
  const name = (
    <Text tag="strong" bold ellipsis>
      {addonName}
    </Text>
  );
  const head = (
    <div className={styles.head}>
      <AddonPicture address={props.addonIconPath} color={props.addonBackgroundColor} />
      <div className={styles.words}>
        {to ? <Link to={to}>{name}</Link> : name}
        {byline.length > 0 && (
          <Text size="small" dimmed ellipsis>
            {byline.join("\u00a0\u00a0|\u00a0\u00a0")}
          </Text>
        )}
      </div>
    </div>
  );

  if (direction === "horizontal") {
    return (
      <li className={styles.row}>
        {head}
        {children}
      </li>
    );
  }
  return (
    <li className={styles.card}>
      {head}
      <p className={styles.description}>{props.addonDescription}</p>
      <div className={styles.type}>
        <Text size="extra-small" dimmed>
          {props.addonType}
        </Text>
      </div>
    </li>
  );
}

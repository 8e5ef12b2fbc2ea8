/*
 * Pairs services with a picture from the icon set. The exports ending in Logo show the picture
 * with the service's name as text, and those ending in Icon show the picture alone.
 */
import { Cloud, type LucideIcon, Server } from "lucide-react";
import { type StorageProvider, storageProviderNames } from "../../../shared/constants/backup.ts";
import { Icon, type IconProps } from "../Icon.tsx";
import styles from "./ProviderLogo.module.css";

/** The icon set has no company logos, so services of the same kind have the same picture. The name tells them apart. */
function ServiceLogo({ name, picture }: { name: string; picture: LucideIcon }) {
  return (
    <span className={styles.provider}>
      <Icon of={picture} />
      {name}
    </span>
  );
}

/**
 * Names come from the shared table, so a storage provider is called the same here as elsewhere
 * that reads it.
 */
export const ProviderLogo = ({ provider }: { provider: StorageProvider }) => (
  <ServiceLogo name={storageProviderNames[provider]} picture={Cloud} />
);

export const DropboxLogo = () => <ProviderLogo provider="dropbox" />;
export const GoogleDriveLogo = () => <ProviderLogo provider="googleDrive" />;
export const ConnectHostAdapterVelLogo = () => <ServiceLogo name="Veltrane" picture={Server} />;
/**
 * No name is rendered, and both hosts get the same picture, so the place that uses it has to say
 * which host is meant. Props such as `size` pass through to `Icon`.
 */
export const ConnectHostAdapterVelIcon = (icon: IconProps) => <Icon of={Server} {...icon} />;
export const ConnectHostAdapterTarnwellIcon = (icon: IconProps) => <Icon of={Server} {...icon} />;
export const ConnectHostAdapterTarnwellLogo = () => <ServiceLogo name="Tarnwell" picture={Server} />;

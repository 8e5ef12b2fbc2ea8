import { Cloud } from "lucide-react";
import { type StorageProvider, storageProviderNames } from "../../../shared/constants/backup.ts";
import { Icon } from "../Icon.tsx";
import styles from "./ProviderLogo.module.css";

/** The icon set has no company logos, so all providers have the same cloud. The name tells them apart. */
export function ProviderLogo({ provider }: { provider: StorageProvider }) {
  return (
    <span className={styles.provider}>
      <Icon of={Cloud} />
      {storageProviderNames[provider]}
    </span>
  );
}

export const DropboxLogo = () => <ProviderLogo provider="dropbox" />;
export const GoogleDriveLogo = () => <ProviderLogo provider="googleDrive" />;

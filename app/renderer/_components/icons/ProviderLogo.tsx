import { Cloud } from "lucide-react";
import { Icon } from "../Icon.tsx";
import styles from "./ProviderLogo.module.css";

/** The icon set has no company logos, so all providers have the same cloud. The name tells them apart. */
function ProviderLogo({ name }: { name: string }) {
  return (
    <span className={styles.provider}>
      <Icon of={Cloud} />
      {name}
    </span>
  );
}

export const DropboxLogo = () => <ProviderLogo name="Dropbox" />;
export const GoogleDriveLogo = () => <ProviderLogo name="Google Drive" />;

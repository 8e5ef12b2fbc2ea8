import { Cloud, type LucideIcon, Server } from "lucide-react";
import { Icon } from "../Icon.tsx";
import styles from "./ProviderLogo.module.css";

/** The icon set has no company logos, so providers of the same kind have the same picture. The name tells them apart. */
function ProviderLogo({ name, picture }: { name: string; picture: LucideIcon }) {
  return (
    <span className={styles.provider}>
      <Icon of={picture} />
      {name}
    </span>
  );
}

export const DropboxLogo = () => <ProviderLogo name="Dropbox" picture={Cloud} />;
export const GoogleDriveLogo = () => <ProviderLogo name="Google Drive" picture={Cloud} />;
export const ConnectHostAdapterVelLogo = () => <ProviderLogo name="Veltrane" picture={Server} />;
export const ConnectHostAdapterTarnwellLogo = () => <ProviderLogo name="Tarnwell" picture={Server} />;

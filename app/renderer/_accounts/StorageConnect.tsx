import { DropboxLogo, GoogleDriveLogo } from "../_components/icons/ProviderLogo.tsx";
import { Title } from "../_components/text/Title.tsx";
import { AccountBlock } from "./AccountBlock.tsx";
import { ConnectButton } from "./ConnectButton.tsx";
import styles from "./StorageConnect.module.css";

interface StorageConnectProps {
  /** Settles when the sign-in has ended. */
  handleConnect: (provider: "google" | "dropbox") => Promise<unknown>;
}

/** Shown in place of backups while there is no account that could hold them. */
export function StorageConnect({ handleConnect }: StorageConnectProps) {
  return (
    <section className={styles.panel}>
      <Title>Sign in to your storage provider to begin creating backups</Title>
      <AccountBlock logo={<GoogleDriveLogo />} actions={<ConnectButton onConnect={() => handleConnect("google")} />} />
      <AccountBlock logo={<DropboxLogo />} actions={<ConnectButton onConnect={() => handleConnect("dropbox")} />} />
    </section>
  );
}

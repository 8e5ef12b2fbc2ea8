import { ArrowRight } from "lucide-react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { Close } from "../../_components/buttons/Close.tsx";
import { Icon } from "../../_components/Icon.tsx";
import { ConnectPullIcon, ConnectPushIcon } from "../../_components/icons/icons.tsx";
import { Title } from "../../_components/text/Title.tsx";
import styles from "./ConnectDrawer.module.css";

interface ConnectDrawerHeaderProps {
  direction: ConnectDirection;
  siteName: string;
  /** Missing while nobody is signed in to a hosting platform. */
  hostName: string | undefined;
  onClose: () => void;
}

export function ConnectDrawerHeader({ direction, siteName, hostName, onClose }: ConnectDrawerHeaderProps) {
  const isPush = direction === "push";
  const DirectionIcon = isPush ? ConnectPushIcon : ConnectPullIcon;
  const site = <span>{siteName}</span>;
  return (
    <header className={styles.header}>
      <Title tag="h1">
        <DirectionIcon size={20} /> {isPush ? "Push from Orvel" : "Pull to Orvel"}
      </Title>
      <Close aria-label="Close Connect Drawer" onClick={onClose} />
      {hostName && (
        <p
          className={styles.way}
          role="group"
          aria-label={isPush ? `Push ${siteName} to ${hostName}` : `Pull ${hostName} to ${siteName}`}
        >
          {isPush ? site : hostName}
          <Icon of={ArrowRight} size={14} />
          {isPush ? hostName : site}
        </p>
      )}
    </header>
  );
}

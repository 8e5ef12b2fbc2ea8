import { ArrowDown, ArrowUp } from "lucide-react";
import type { ConnectHistoryEvent } from "../../../shared/types/ConnectHistoryEvent.ts";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { Icon } from "../../_components/Icon.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import { formatTimeAgo } from "../../_helpers/formatTimeAgo.ts";
import { useNow } from "../../_hooks/useNow.ts";
import { formatAge } from "./formatAge.ts";
import styles from "./SiteInfoConnect.module.css";

/** A site's last push or pull. */
export function SiteInfoConnectHistoryPane({ event }: { event: ConnectHistoryEvent }) {
  const { timestamp, direction, environment = "", remoteInstallName } = event;
  const now = useNow();
  const isPush = direction === "push";
  const details = (
    <>
      Last update was {isPush ? "to" : "from"} <strong>{environment}</strong> {formatTimeAgo(timestamp, now)}.
    </>
  );
  return (
    <Tooltip content={details}>
      <span className={styles.event}>
        <Icon of={isPush ? ArrowUp : ArrowDown} />
        <strong>{capitalize(remoteInstallName || environment)}</strong> {formatAge(timestamp, now)}
      </span>
    </Tooltip>
  );
}

import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { SiteJSON } from "../../../shared/types/SiteJSON.ts";
import { CopyButton } from "../../_components/buttons/CopyButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { analyticsV2 } from "../../_helpers/analyticsV2.ts";
import styles from "./liveLinks.module.css";
import { liveLinkHint } from "./texts.ts";

interface LiveLinksPopupContentProps {
  site: Pick<SiteJSON, "id">;
  /** The public address without the protocol. */
  siteUrl?: string | undefined;
  username?: string | undefined;
  password?: string | undefined;
  onClickDisableButton: () => Promise<void>;
  onClose?: () => void;
}

/** Where others find the site while its Live Link is open, and what they need. */
export function LiveLinksPopupContent(props: LiveLinksPopupContentProps) {
  const { site, siteUrl = "", username = "", password = "", onClickDisableButton, onClose } = props;
  const editDetails = () => {
    analyticsV2.trackEvent("v2_live_link_copy", { location: "inside modal" });
    sendIPCEvent("goToRoute", `/main/site-info/${site.id}/tools/liveLinks`);
    onClose?.();
  };
  const disable = () => {
    onClose?.();
    onClickDisableButton().catch(reportError);
  };
  return (
    <div className={styles.details}>
      <div className={styles.fact}>
        <b>Live Link</b>
        <span {...getElTrackAttrs("LiveLinksOpenUrl")}>
          <TextButtonExternal href={`https://${siteUrl}`}>{siteUrl}</TextButtonExternal>
        </span>
        <CopyButton text={siteUrl} />
      </div>
      <Text size="small" dimmed>
        {liveLinkHint}
      </Text>
      <Fact label="Username" value={username} />
      <Fact label="Password" value={password} />
      <div className={styles.actions}>
        <TextButton {...getElTrackAttrs("LiveLinksPrevent")} onClick={editDetails}>
          Edit details
        </TextButton>
        <TextButton {...getElTrackAttrs("LiveLinksDisable")} intent="destructive" onClick={disable}>
          Disable Live Link
        </TextButton>
      </div>
    </div>
  );
}

function Fact({ label, value }: { label: string; value: string }) {
  return (
    <div className={styles.fact}>
      <b>{label}</b>
      <span className={styles.value}>{value}</span>
      <CopyButton text={value} />
    </div>
  );
}

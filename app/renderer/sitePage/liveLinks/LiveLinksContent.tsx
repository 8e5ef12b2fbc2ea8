import { observer } from "mobx-react-lite";
import { type ReactNode, useEffect, useState } from "react";
import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { CopyButton } from "../../_components/buttons/CopyButton.tsx";
import { IconButton } from "../../_components/buttons/IconButton.tsx";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { Banner } from "../../_components/feedback/Banner.tsx";
import { Drawer } from "../../_components/feedback/Drawer.tsx";
import { OfflineBanner } from "../../_components/feedback/OfflineBanner.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { RefreshIcon } from "../../_components/icons/icons.tsx";
import { SpinnerIcon } from "../../_components/icons/SpinnerIcon.tsx";
import { CopyInput } from "../../_components/inputs/CopyInput.tsx";
import { Switch } from "../../_components/inputs/Switch.tsx";
import { TableList } from "../../_components/lists/TableList.tsx";
import { TableListRow } from "../../_components/lists/TableListRow.tsx";
import { Text } from "../../_components/text/Text.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { BannerStoreDomain } from "../../_stores/BannerStore.ts";
import { useRootStores } from "../../_stores/useRootStores.ts";
import type { SiteRouteChildrenProps } from "../routeChildrenProps.ts";
import { isValidPassword, isValidUsername } from "./checkCredentials.ts";
import styles from "./liveLinks.module.css";
import { liveLinkHint, progressTexts } from "./texts.ts";
import type { LiveLinkProps } from "./useLiveLink.ts";

type LiveLinksContentProps = Pick<SiteRouteChildrenProps, "site"> & LiveLinkProps;

const bannerId = "updated-auth-banner";
const locked = "Disable Live Link to edit";
const usernameHints = ["Between 5 - 20 characters"];
const passwordHints = [...usernameHints, "Allowed special characters: @, #, $, %, !, &, or *"];

/** The tool that makes a site public, and changes where and for whom. */
export const LiveLinksContent = observer(function LiveLinksContent(props: LiveLinksContentProps) {
  const { site, tunnelStatus: status, tunnelHostname: hostname = "", enableTunnel, disableTunnel } = props;
  const { tunnelUsername: username = "", tunnelPassword: password = "" } = props;
  const { $banner, $offline } = useRootStores().$root;
  const { offline } = $offline;
  useEffect(() => () => $banner.removeBanner(bannerId), [$banner]);
  const progress = status === "enabling" || status === "disabling" ? progressTexts[status] : undefined;

  const sharingText = `Open Live Link:
https://${hostname}

If prompted, enter the information below.

Username: ${username}

Password: ${password}`;

  return (
    <div className={styles.pane}>
      <OfflineBanner offline={offline} />
      <div className={styles.head}>
        <Title size="medium">Live Links</Title>
        {progress ? (
          <span className={styles.progress} role="status">
            <SpinnerIcon /> {progress}
          </span>
        ) : (
          <Switch
            aria-label="Live Links"
            checked={status === "enabled"}
            disabled={!status}
            onChange={() => void (status === "disabled" ? enableTunnel() : disableTunnel()).catch(reportError)}
          />
        )}
      </div>
      <Text size="small" dimmed>
        {liveLinkHint}{" "}
        <TextButtonExternal inline href={ORVELWP_LINKS.LIVE_LINKS}>
          Learn more
        </TextButtonExternal>
      </Text>
      {/* Begins anew with what the link really has, whenever that or the link changes. */}
      <Details
        key={[site.id, status, username, password].join("\n")}
        siteId={site.id}
        username={username}
        password={password}
        isEditable={status === "disabled"}
      >
        <TableListRow label="URL">
          <Address siteId={site.id} hostname={hostname} isEditable={status === "disabled"} offline={offline} />
        </TableListRow>
      </Details>
      <div className={styles.head}>
        <Title size="medium">Details for sharing</Title>
        <Copy text={sharingText} />
      </div>
      <p className={styles.sharing}>{sharingText}</p>
    </div>
  );
});

interface AddressProps {
  siteId: string;
  hostname: string;
  isEditable: boolean;
  offline: boolean;
}

function Address({ siteId, hostname, isEditable, offline }: AddressProps) {
  const [isChanging, setIsChanging] = useState(false);
  const change = async () => {
    setIsChanging(true);
    await ipcAsync("liveLinks:regenerateURL", siteId).finally(() => setIsChanging(false));
  };
  if (!isEditable) {
    return (
      <span className={styles.address}>
        <Tooltip content={locked}>
          <TextButtonExternal href={`https://${hostname}`}>{hostname}</TextButtonExternal>
        </Tooltip>
        <Copy text={hostname} />
      </span>
    );
  }
  return (
    <span className={styles.address}>
      <span className={styles.value} data-changing={isChanging}>
        {hostname}
      </span>
      <Tooltip content={offline ? "Check internet connection" : "Generate new URL"}>
        <IconButton
          aria-label="Generate new URL"
          icon={<RefreshIcon />}
          disabled={offline || isChanging}
          onClick={() => void change().catch(reportError)}
        />
      </Tooltip>
      <Copy text={hostname} />
    </span>
  );
}

function Copy({ text }: { text: string }) {
  return (
    <Tooltip content="Copy to clipboard">
      <CopyButton iconOnly text={text} />
    </Tooltip>
  );
}

interface DetailsProps {
  siteId: string;
  username: string;
  password: string;
  isEditable: boolean;
  /** Rows above those for user name and password. */
  children: ReactNode;
}

function Details({ siteId, username, password, isEditable, children }: DetailsProps) {
  const { $banner } = useRootStores().$root;
  const [edited, setEdited] = useState<{ username: string; password: string }>();
  const shown = edited ?? { username, password };
  const isValid = { username: isValidUsername(shown.username), password: isValidPassword(shown.password) };
  const edit = (change: Partial<typeof shown>) => {
    $banner.removeBanner(bannerId);
    setEdited({ ...shown, ...change });
  };
  const save = async () => {
    await ipcAsync("liveLinks:updateAuth", { siteId, ...shown });
    setEdited(undefined);
    const component = (
      <Banner variant="success" onDismiss={() => $banner.removeBanner(bannerId)}>
        Live Links details updated.
      </Banner>
    );
    $banner.addBanner({ id: bannerId, domain: BannerStoreDomain.SITEINFO, component });
  };
  const field = (name: "username" | "password", label: string, hintList: string[]) => (
    <TableListRow label={label}>
      <Tooltip content={locked} hideTooltip={isEditable}>
        <CopyInput
          aria-label={label}
          value={shown[name]}
          hintList={hintList}
          // What the hub gave needs no correction.
          invalid={edited !== undefined && !isValid[name]}
          disabled={!isEditable}
          onChange={(event) => edit({ [name]: event.target.value })}
        />
      </Tooltip>
    </TableListRow>
  );
  return (
    <>
      <TableList>
        {children}
        {field("username", "Username", usernameHints)}
        {field("password", "Password", passwordHints)}
      </TableList>
      <Drawer isOpen={edited !== undefined} aria-label="Unsaved changes">
        <PrimaryButton disabled={!isValid.username || !isValid.password} onClick={() => void save().catch(reportError)}>
          Save changes
        </PrimaryButton>
        <TextButton onClick={() => setEdited(undefined)}>Cancel</TextButton>
      </Drawer>
    </>
  );
}

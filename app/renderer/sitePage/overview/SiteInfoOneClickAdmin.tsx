import { useEffect, useEffectEvent } from "react";
import { ANALYTICS_LOCATION } from "../../../shared/analytics/analyticsLocation.ts";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { handleStartSite } from "../../_actions/handleStartSite.ts";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { Switch } from "../../_components/inputs/Switch.tsx";
import { TarnSelect } from "../../_components/menus/TarnSelect.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useUpdateOneClickAdminForSiteMutation } from "../../_graphql/operations.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { InfoTooltip } from "./InfoTooltip.tsx";
import type { ShownSite } from "./ShownSite.ts";
import { useFollowed } from "./useFollowed.ts";

interface Administrator {
  ID: number;
  display_name: string;
}

/** Lets the user choose the administrator as whom "WP Admin" logs them in. */
export function SiteInfoOneClickAdmin({ site, siteStatus }: ShownSite) {
  const { id, oneClickAdminID: storedId, oneClickAdminDisplayName: storedName } = site;
  const isRunning = siteStatus === "running";
  // Until the administrators are known, it may be on with nobody chosen.
  const [isOn, setIsOn] = useFollowed(Boolean(storedId));
  const [save] = useUpdateOneClickAdminForSiteMutation();
  const choose = (user: Administrator | undefined) => {
    const sitePartial = { oneClickAdminID: user?.ID ?? null, oneClickAdminDisplayName: user?.display_name ?? null };
    save({ variables: { siteId: id, sitePartial } }).catch(reportError);
  };

  // Reading them takes seconds. When it is switched off meanwhile, they are no longer wanted.
  const { value: administrators } = useAnswer(isOn && isRunning ? id : undefined, () => listAdministrators(id));
  const chooseFirst = useEffectEvent(() => {
    if (administrators?.[0] && !storedId) choose(administrators[0]);
  });
  useEffect(() => chooseFirst(), [administrators]);

  const start = async () => {
    await handleStartSite({ id }, ANALYTICS_LOCATION.OVERVIEW);
    if ((await ipcAsync("getSiteStatus", { id })) !== "running") setIsOn(false);
  };
  const change = (isWanted: boolean) => {
    setIsOn(isWanted);
    if (!isWanted) choose(undefined);
    else if (!isRunning) void start().catch(reportError);
  };

  const known = administrators ?? (storedId ? [{ ID: storedId, display_name: storedName ?? "" }] : []);
  const options = {
    0: { label: "Select admin", disabled: true },
    ...(isOn && Object.fromEntries(known.map((user) => [user.ID, user.display_name]))),
  };
  return (
    <>
      <Tooltip content="Turn on one-click admin" hideTooltip={isOn}>
        <Switch name="oneClickAdminToggle" aria-label="One-click admin" checked={isOn} onChange={change} />
      </Tooltip>
      <Tooltip
        content={isOn ? "Start site to change admin." : "Turn on one-click admin to select."}
        hideTooltip={isOn && isRunning}
      >
        <TarnSelect
          {...getElTrackAttrs("SiteOneClickAdmin")}
          quiet
          aria-label="Administrator"
          placeholder="Select admin"
          options={options}
          value={isOn && storedId ? String(storedId) : null}
          disabled={!isOn || !isRunning}
          onChange={(userId) => choose(known.find(({ ID }) => String(ID) === userId))}
        />
      </Tooltip>
      <InfoTooltip>
        If enabled, the "WP Admin" button in Orvel will
        <br />
        automatically log you in as the selected user.
      </InfoTooltip>
    </>
  );
}

async function listAdministrators(id: string): Promise<Administrator[]> {
  const output = await ipcAsync("wpCli:run", { id }, ["user", "list", "--role=administrator", "--format=json"]);
  return JSON.parse(output ?? "[]") as Administrator[];
}

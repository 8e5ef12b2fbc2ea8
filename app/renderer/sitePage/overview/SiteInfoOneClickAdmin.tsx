import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../../shared/analytics/trackElements.ts";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { Switch } from "../../_components/inputs/Switch.tsx";
import { TarnSelect } from "../../_components/menus/TarnSelect.tsx";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import { InfoTooltip } from "./InfoTooltip.tsx";
import { chooseAdministrator, isTurningOn, listAdministrators, turnOff, turnOn } from "./oneClickAdmin.ts";
import type { ShownSite } from "./ShownSite.ts";
import { useFollowed } from "./useFollowed.ts";

/** Lets the user choose the administrator as whom "WP Admin" logs them in. */
export const SiteInfoOneClickAdmin = observer(function SiteInfoOneClickAdmin({ site, siteStatus }: ShownSite) {
  const { id, oneClickAdminID: storedId, oneClickAdminDisplayName: storedName } = site;
  const isRunning = siteStatus === "running";
  const [isOn, setIsOn] = useFollowed(Boolean(storedId) || isTurningOn(id));
  const { value: administrators } = useAnswer(isOn && isRunning ? id : undefined, () => listAdministrators(id));
  const change = (isWanted: boolean) => {
    setIsOn(isWanted);
    (isWanted ? turnOn : turnOff)(id).catch(reportError);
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
          onChange={(userId) => {
            chooseAdministrator(
              id,
              known.find(({ ID }) => String(ID) === userId),
            ).catch(reportError);
          }}
        />
      </Tooltip>
      <InfoTooltip>
        If enabled, the "WP Admin" button in Orvel will
        <br />
        automatically log you in as the selected user.
      </InfoTooltip>
    </>
  );
});

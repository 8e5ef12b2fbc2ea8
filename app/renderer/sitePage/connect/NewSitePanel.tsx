import { ORVELWP_LINKS } from "../../../shared/constants/links.ts";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { CircleInfoIcon } from "../../_components/icons/icons.tsx";
import styles from "./ConnectDrawer.module.css";
import { getTabPanelAttributes } from "./ConnectRemoteSiteTypeTabs.tsx";
import { CreateOnVelEnvName } from "./createOnVel/CreateOnVelEnvName.tsx";
import { CreateOnVelEnvSelect } from "./createOnVel/CreateOnVelEnvSelect.tsx";
import { CreateOnVelSiteName } from "./createOnVel/CreateOnVelSiteName.tsx";
import type { useNewSite } from "./createOnVel/useNewSite.ts";

interface NewSitePanelProps {
  form: ReturnType<typeof useNewSite>;
  /** Only Veltrane makes new sites. */
  isSignedIn: boolean;
  disabled: boolean;
}

/** The fields for a push to a site that doesn't exist yet. */
export function NewSitePanel({ form, isSignedIn, disabled }: NewSitePanelProps) {
  const { newSite, changeNewSite, takenNames, inputError, handleInputError } = form;
  const errors = { inputError, handleInputError };
  return (
    <div {...getTabPanelAttributes("new")} className={styles.panel}>
      {isSignedIn ? (
        <>
          <CreateOnVelSiteName
            {...errors}
            disabled={disabled}
            remoteSites={takenNames.remoteSites}
            value={newSite.siteName}
            onChange={(siteName) => changeNewSite({ siteName })}
          />
          <CreateOnVelEnvSelect
            disabled={disabled}
            value={newSite.environment}
            onChange={(environment) => changeNewSite({ environment })}
          />
          <CreateOnVelEnvName
            {...errors}
            disabled={disabled}
            remoteInstalls={takenNames.remoteInstalls}
            value={newSite.installName}
            onChange={(installName) => changeNewSite({ installName })}
          />
        </>
      ) : (
        <p className={styles.note}>
          <CircleInfoIcon />
          <span>
            Pushing to a new site is offered with a{"\u00a0"}
            <TextButtonExternal inline href={ORVELWP_LINKS.VELTRANE_PLANS}>
              Veltrane plan.
            </TextButtonExternal>
          </span>
        </p>
      )}
    </div>
  );
}

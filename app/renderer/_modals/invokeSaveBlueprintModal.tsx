import { useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { readSettingsGroup } from "../_helpers/readRecord.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import { ExclusionFilterHelp } from "../_page/ExclusionFilterHelp.tsx";
import styles from "./form.module.css";
import { invokeModal, type ModalContentProps } from "./invokeModal.tsx";

/** Lets the user save a running site as a Blueprint. The site's page then shows the progress. */
export async function invokeSaveBlueprintModal(siteId: string): Promise<void> {
  const site = SiteData.getSite(siteId);
  if (!site) return;
  const { filter } = await readSettingsGroup("exporting");
  invokeModal({
    title: "Save Blueprint",
    hideTitle: true,
    hideCloseIcon: true,
    content: <SaveBlueprintModal siteId={siteId} siteName={site.name} usualFilter={filter} />,
  }).catch(reportError);
}

interface SaveBlueprintModalProps extends ModalContentProps {
  siteId: string;
  siteName: string;
  usualFilter: string;
}

function SaveBlueprintModal({ siteId, siteName, usualFilter, onCancel }: SaveBlueprintModalProps) {
  const [name, setName] = useState(siteName);
  const [filter, setFilter] = useState(usualFilter);
  const cancel = () => {
    analyticsV2.trackEvent("v2_blueprint_save_cancel", { name });
    onCancel?.();
  };

  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        sendIPCEvent("blueprintsService:saveBlueprint", { name, siteId, filter });
        onCancel?.();
      }}
    >
      <Title>
        Save{"\u00a0"}
        {siteName}
        {"\u00a0"}as a Blueprint
      </Title>
      <BasicInput
        {...getElTrackAttrs("BluePrintName")}
        label="Name your new Blueprint"
        size="large"
        highlightText
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <BasicInput
        {...getElTrackAttrs("FileExclusionFilter")}
        label="File exclusion filter"
        helpText={<ExclusionFilterHelp from="this Blueprint" />}
        size="large"
        value={filter}
        onChange={(event) => setFilter(event.target.value)}
      />
      <ModalButtons>
        <PrimaryButton type="submit" size="large">
          Save Blueprint
        </PrimaryButton>
        <TextButton size="large" onClick={cancel}>
          Cancel
        </TextButton>
      </ModalButtons>
    </form>
  );
}

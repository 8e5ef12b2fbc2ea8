import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { AdvancedToggle } from "../_components/inputs/AdvancedToggle.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { BrowseInput } from "../_components/inputs/BrowseInput.tsx";
import { CreateFields } from "./CreateStep.tsx";

interface SitePlaceFieldsProps {
  siteDomain: string;
  sitePath: string;
  onChange: (change: { siteDomain: string } | { sitePath: string }) => void;
}

/** The domain and the folder of a new site. Most people keep what follows from the name. */
export function SitePlaceFields({ siteDomain, sitePath, onChange }: SitePlaceFieldsProps) {
  return (
    <AdvancedToggle>
      <CreateFields>
        <BasicInput
          {...getElTrackAttrs("NewSiteDomain")}
          label="Orvel site domain"
          size="large"
          value={siteDomain}
          onChange={(event) => onChange({ siteDomain: event.target.value })}
        />
        <BrowseInput
          {...getElTrackAttrs("ChooseSitePath")}
          label="Orvel site path"
          size="large"
          value={sitePath}
          onChange={(path) => onChange({ sitePath: path })}
          dialogOptions={{ title: "Choose site path" }}
        />
      </CreateFields>
    </AdvancedToggle>
  );
}

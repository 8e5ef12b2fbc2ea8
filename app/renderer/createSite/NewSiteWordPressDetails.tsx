import { observer } from "mobx-react-lite";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { MultiSite } from "../../shared/constants/siteRecords.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { AdvancedToggle } from "../_components/inputs/AdvancedToggle.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import { InputPasswordToggle } from "../_components/inputs/InputPasswordToggle.tsx";
import { TarnSelect } from "../_components/menus/TarnSelect.tsx";
import type { CreateSiteStepProps } from "../_stores/createSite/createSiteDefinitions.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { validateMultisiteSelection, validateWpCredentials } from "../_validation/validateWpCredentials.ts";
import { CreateFields, CreateStep } from "./CreateStep.tsx";

const multiSiteOptions: Record<MultiSite, string> = {
  [MultiSite.No]: "No",
  [MultiSite.Subdir]: "Yes – Subdirectory",
  [MultiSite.Subdomain]: "Yes – Subdomain",
};

/** Last step of a new site: the administrator and the language of its WordPress. */
export const NewSiteWordPressDetails = observer(function NewSiteWordPressDetails(props: CreateSiteStepProps) {
  const { history, siteSettings, updateSiteSettings } = props;
  const { $createSite } = useRootStores().$root;
  const { isSubmitting, siteLanguage, updateWpCredentials, wordpressTranslations, wpCredentials } = $createSite;
  const { adminUsername, adminPassword, adminEmail } = wpCredentials;
  const { multiSite = MultiSite.No } = siteSettings;
  const isComplete = [adminUsername, adminPassword, adminEmail].every((text) => text.trim());

  const submit = () => {
    if (!isComplete || isSubmitting) return;
    if (validateWpCredentials({ ...wpCredentials, multiSite })) $createSite.submitSite();
  };
  const changeMultiSite = (value: string) => {
    const chosen = value as MultiSite;
    if (validateMultisiteSelection(chosen)) updateSiteSettings({ multiSite: chosen });
  };

  return (
    <CreateStep
      title="Set up WordPress"
      titleTag="h2"
      onSubmit={submit}
      actions={
        <>
          <PrimaryButton type="submit" size="large" disabled={!isComplete} busy={isSubmitting}>
            Add Site
          </PrimaryButton>
          <TextButton size="large" onClick={() => history.push("/main/create-site/new-site/environment")}>
            Go back
          </TextButton>
        </>
      }
    >
      <CreateFields>
        <BasicInput
          {...getElTrackAttrs("AddSiteUsername")}
          label="WordPress username"
          size="large"
          autofocus
          value={adminUsername}
          onChange={(event) => updateWpCredentials({ adminUsername: event.target.value })}
        />
        <InputPasswordToggle
          inputId="new-site-wordpress-password"
          label="WordPress password"
          size="large"
          autoComplete="new-password"
          value={adminPassword}
          onChange={(event) => updateWpCredentials({ adminPassword: event.target.value })}
        />
        <BasicInput
          label="WordPress e-mail"
          size="large"
          value={adminEmail}
          onChange={(event) => updateWpCredentials({ adminEmail: event.target.value })}
        />
      </CreateFields>
      <AdvancedToggle>
        <CreateFields>
          <TarnSelect
            {...getElTrackAttrs("AddSiteLanguage")}
            label="Select Language"
            size="large"
            placeholder="Select a language"
            options={Object.fromEntries(wordpressTranslations.map(({ value, label }) => [value, label]))}
            value={siteLanguage}
            onChange={$createSite.updateSiteLanguage}
          />
          <TarnSelect
            label="Is this a WordPress Multisite?"
            size="large"
            options={multiSiteOptions}
            value={multiSite}
            onChange={changeMultiSite}
          />
        </CreateFields>
      </AdvancedToggle>
    </CreateStep>
  );
});

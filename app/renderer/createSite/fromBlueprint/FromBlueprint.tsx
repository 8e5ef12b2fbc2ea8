import { useEffect, useRef, useState, type KeyboardEvent } from "react";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { RadioBlock } from "../../_components/inputs/RadioBlock.tsx";
import { EmptyArea } from "../../_components/text/EmptyArea.tsx";
import { Title } from "../../_components/text/Title.tsx";
import { AddonContent } from "../../_page/AddonContent.tsx";
import { ErrorBoundaryDialog } from "../../_page/ErrorBoundaryDialog.tsx";
import { ForeignCodeNote } from "../../_page/ForeignCodeNote.tsx";
import type { CreateSiteStepProps } from "../../_stores/createSite/createSiteDefinitions.tsx";
import { SavedBlueprintCard } from "../../_blueprints/SavedBlueprintCard.tsx";
import { useGetBlueprints } from "../../_blueprints/useGetBlueprints.tsx";
import { CreateStep } from "../CreateStep.tsx";
import styles from "./FromBlueprint.module.css";

/** First step of a site from a Blueprint: which one. Add-ons may offer others besides those that the user has saved. */
export function FromBlueprint(props: CreateSiteStepProps) {
  const { history, siteSettings, updateSiteSettings, disableExtraSteps } = props;
  const [selected, setSelected] = useState("");
  const [isContinueDisabled, setIsContinueDisabled] = useState(true);
  const { blueprints, isLoadingBlueprints, containsBlueprint } = useGetBlueprints({ checkForBlueprint: selected });

  // A saved Blueprint contains everything that further steps would ask for.
  useEffect(() => disableExtraSteps(containsBlueprint), [disableExtraSteps, containsBlueprint]);

  const saved = useRef<HTMLElement>(null);
  const hasSaved = blueprints.length > 0;
  useEffect(() => {
    if (hasSaved) saved.current?.querySelector<HTMLElement>('[role="radio"][tabindex="0"]')?.focus();
  }, [hasSaved]);

  const choose = (name: string) => {
    setSelected(name);
    setIsContinueDisabled(false);
  };
  const proceed = async () => {
    if (isContinueDisabled) return;
    const chosen: NewSiteInfo = { ...siteSettings, blueprint: selected };
    updateSiteSettings(await HooksRenderer.applyFilters("Blueprints_FromBlueprintsContinue", chosen));
    history.push("/main/create-site/from-blueprint/site-details");
  };
  const submit = () => void proceed().catch(reportError);
  const handleKey = (event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.repeat || !(event.target as Element).matches('[role="radio"]')) return;
    event.preventDefault();
    submit();
  };

  return (
    <CreateStep
      title="Create using a Blueprint"
      onSubmit={submit}
      actions={
        <>
          <PrimaryButton type="submit" size="large" disabled={isContinueDisabled}>
            Continue
          </PrimaryButton>
          <TextButton size="large" onClick={() => history.push("/main/create-site")}>
            Go back
          </TextButton>
        </>
      }
    >
      <section ref={saved} className={styles.saved} onKeyDown={handleKey}>
        <Title size="medium">My Blueprints</Title>
        {hasSaved && (
          <RadioBlock
            aria-label="My Blueprints"
            direction="vertical"
            options={Object.fromEntries(
              blueprints.map((blueprint) => [
                blueprint.name,
                { content: <SavedBlueprintCard className={styles.card} blueprint={blueprint} /> },
              ]),
            )}
            onChange={choose}
          />
        )}
        {!isLoadingBlueprints && !hasSaved && <EmptyArea fadeIn>No saved Blueprints</EmptyArea>}
      </section>
      <ErrorBoundaryDialog fallback={null}>
        <AddonContent hook="Blueprints_FromBlueprints:after" args={[selected, setSelected, setIsContinueDisabled]} />
      </ErrorBoundaryDialog>
      <ForeignCodeNote of="a Blueprint" />
    </CreateStep>
  );
}

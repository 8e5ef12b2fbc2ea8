import { observer } from "mobx-react-lite";
import { useEffect, useEffectEvent, useRef } from "react";
import type { RouteComponentProps } from "react-router-dom";
import { createSiteLinks } from "../../shared/analytics/helpLinks.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { CircleInfoIcon } from "../_components/icons/icons.tsx";
import { RadioBlock } from "../_components/inputs/RadioBlock.tsx";
import { EmptyArea } from "../_components/text/EmptyArea.tsx";
import { Text } from "../_components/text/Text.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./CreateSiteFlows.module.css";
import { CreateStep } from "./CreateStep.tsx";

const controls = "a, button, input, select, textarea";

/** The first screen of the overlay: the ways to create a site. */
export const CreateSiteFlows = observer(function CreateSiteFlows({ history }: RouteComponentProps) {
  const { $createSite } = useRootStores().$root;
  const flows = useRef<HTMLDivElement>(null);
  const proceed = () => history.push(`/main/${$createSite.selectedCreateSiteFlow}`);

  useEffect(() => flows.current?.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]')?.focus(), []);

  const handleKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== "Enter" || event.repeat || document.activeElement?.matches(controls)) return;
    // Otherwise, the same key press would also submit the next step, whose field has the focus by then.
    event.preventDefault();
    proceed();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => handleKey(event);
    window.addEventListener("keydown", listener);
    return () => window.removeEventListener("keydown", listener);
  }, []);

  return (
    <CreateStep
      title="Create a site"
      actions={
        <PrimaryButton size="large" onClick={proceed}>
          Continue
        </PrimaryButton>
      }
    >
      <div ref={flows}>
        <RadioBlock
          aria-label="Create a site"
          direction="vertical"
          options={$createSite.createSiteRadioOptions}
          default={$createSite.selectedCreateSiteFlow}
          onChange={$createSite.updateSelectedCreateSiteFlow}
        />
      </div>
      <div className={styles.import}>
        <EmptyArea fadeIn>
          <p>
            <TextButtonExternal inline onClick={() => sendIPCEvent("openImportDialog")}>
              Select an existing ZIP
            </TextButtonExternal>
            {"\u00a0"}or drag your
            <br />
            file into the window to import a site.
          </p>
          <Tooltip
            showDelay={300}
            content={
              <>
                Learn all about
                <br />
                <TextButtonExternal inline href={createSiteLinks.IMPORT}>
                  importing your site
                </TextButtonExternal>
                .
              </>
            }
          >
            <CircleInfoIcon />
          </Tooltip>
        </EmptyArea>
      </div>
    </CreateStep>
  );
});

/** Tells users of other hosts how to get an archive of their site. */
export function ImportPluginHint() {
  return (
    <Text size="small" dimmed>
      Need a fast, free way to create a ZIP archive of your site?{"\u00a0"}
      <TextButtonExternal inline href={createSiteLinks.WP_FERROW}>
        Try WP Ferrow
      </TextButtonExternal>
      .
    </Text>
  );
}

import { observer } from "mobx-react-lite";
import { useCallback, useEffect, useLayoutEffect, useState } from "react";
import { Route, type RouteComponentProps, Switch } from "react-router-dom";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { Step, Stepper } from "../_components/navigation/Stepper.tsx";
import { RoutePlus } from "../_page/RoutePlus.tsx";
import { useRootStores } from "../_stores/useRootStores.ts";
import { CreateSheet } from "./CreateSheet.tsx";
import { CreateSiteFlows, ImportPluginHint } from "./CreateSiteFlows.tsx";

interface CreateSiteProps extends RouteComponentProps {
  selectedSites: readonly string[];
}

const START = "/main/create-site";

/** The overlay for creating a site: first the choice of a flow, then the steps of that flow. */
export const CreateSite = observer(function CreateSite({ selectedSites, history, location }: CreateSiteProps) {
  const { $backup, $createSite, $importBackup } = useRootStores().$root;
  const { createSiteDefinitions, createSiteSteps, selectedCreateSiteFlow, siteSettings } = $createSite;
  const { pathname } = location;
  const [flowWithoutExtras, setFlowWithoutExtras] = useState<string | null>(null);
  const disableExtraSteps = useCallback(
    (areDisabled: boolean) => setFlowWithoutExtras(areDisabled ? $createSite.selectedCreateSiteFlow : null),
    [$createSite],
  );

  useEffect(() => {
    HooksRenderer.doActions("CreateSite:Mounted").catch(reportError);
    return () => {
      $createSite.resetDefaults();
      $importBackup.reset();
      $backup.resetSnapshots();
    };
  }, [$backup, $createSite, $importBackup]);

  // Any screen may lead right to a step of any flow.
  useLayoutEffect(() => {
    const flow = createSiteDefinitions.find(({ steps }) => steps.some(({ path }) => path === pathname));
    if (flow) $createSite.updateSelectedCreateSiteFlow(flow.name);
  }, [$createSite, createSiteDefinitions, selectedCreateSiteFlow, pathname]);

  const close = () => {
    const [siteId] = selectedSites;
    history.push(siteId === undefined ? "/main" : `/main/site-info/${siteId}/`);
  };

  const current = createSiteSteps.findIndex(({ path }) => path === pathname);
  const stepper = (
    <Stepper>
      {createSiteSteps.map(({ key, name, disabled = false }, index) => (
        <Step
          key={key}
          number={index + 1}
          active={index === current}
          done={index < current}
          disabled={disabled || (flowWithoutExtras === selectedCreateSiteFlow && index > 1)}
        >
          {name}
        </Step>
      ))}
    </Stepper>
  );
  const stepProps = {
    siteSettings,
    updateSiteSettings: $createSite.updateSiteSettings,
    disableExtraSteps,
    defaults: siteSettings,
  };
  return (
    <CreateSheet name="Create a site" bar={pathname === START ? <ImportPluginHint /> : stepper} onClose={close}>
      <Switch>
        <Route exact path={START} component={CreateSiteFlows} />
        {createSiteSteps.map(
          ({ key, path, component }) =>
            component && <RoutePlus key={key} exact path={path} component={component} componentProps={stepProps} />,
        )}
      </Switch>
    </CreateSheet>
  );
});

import type { ComponentType, ReactElement, ReactNode } from "react";
import type { RouteComponentProps } from "react-router-dom";
import { createSiteLinks } from "../../../shared/analytics/helpLinks.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { TextButton } from "../../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../../_components/buttons/TextButtonExternal.tsx";
import { Tooltip } from "../../_components/feedback/Tooltip.tsx";
import { loadWhenShown } from "../../_page/loadWhenShown.tsx";
import type * as steps from "../../createSite/steps.ts";

/** What the screen of every step gets, besides the props of its route. */
export interface CreateSiteStepProps extends RouteComponentProps {
  siteSettings: NewSiteInfo;
  updateSiteSettings: (changes: Partial<NewSiteInfo>) => void;
  /** Shows the steps after the second one as not needed. */
  disableExtraSteps: (areDisabled: boolean) => void;
  defaults: NewSiteInfo;
}

export interface CreateSiteStep {
  /** Unique among the steps of a flow. */
  key: string;
  /** A route below `/main/create-site`. */
  path: string;
  /** Shown in the stepper. */
  name: string;
  /** Without a screen, the step only appears in the stepper. */
  component?: ComponentType<CreateSiteStepProps>;
  disabled?: boolean;
}

/** A way to create a site. */
export interface CreateSiteDefinition {
  /** The path of the first step without `/main/`. */
  name: string;
  option: { label: ReactNode; description: ReactNode };
  steps: readonly CreateSiteStep[];
}

/** The first window has no use for the steps, so they are loaded only when one is shown. */
function loadStep(name: keyof typeof steps): ComponentType<CreateSiteStepProps> {
  // oxlint-disable-next-line no-restricted-imports
  return loadWhenShown<CreateSiteStepProps>(async () => (await import("../../createSite/steps.ts"))[name]);
}

/** Add-ons look for these names, keys and paths. */
export const defaultCreateSiteDefinitions: readonly CreateSiteDefinition[] = [
  {
    name: "create-site/new-site",
    option: {
      label: "Create a new site",
      description: "Spin up a new WordPress or headless WordPress site.",
    },
    steps: [
      {
        key: "create-site/new-site",
        path: "/main/create-site/new-site",
        name: "Set up site",
        component: loadStep("NewSiteDetails"),
      },
      {
        key: "create-site/new-site/environment",
        path: "/main/create-site/new-site/environment",
        name: "Set up environment",
        component: loadStep("NewSiteEnvironmentDetails"),
      },
      {
        key: "create-site/new-site/wordpress",
        path: "/main/create-site/new-site/wordpress",
        name: "Set up WordPress",
        component: loadStep("NewSiteWordPressDetails"),
      },
    ],
  },
  {
    name: "create-site/from-blueprint",
    option: {
      label: "Create from a Blueprint",
      description: (
        <>
          Start a new site with pre-installed elements like plugins and themes.{" "}
          <TextButtonExternal inline href={createSiteLinks.BLUEPRINTS}>
            What's this?
          </TextButtonExternal>
        </>
      ),
    },
    steps: [
      {
        key: "from-blueprint",
        path: "/main/create-site/from-blueprint",
        name: "Select Blueprint",
        component: loadStep("FromBlueprint"),
      },
      {
        key: "from-blueprint/site-details",
        path: "/main/create-site/from-blueprint/site-details",
        name: "Set up site",
        component: loadStep("FromBlueprintSiteDetails"),
      },
    ],
  },
  {
    name: "create-site/from-backup",
    option: {
      label: "Create from backup",
      description: "Pull a saved site down to Orvel from Google Drive or Dropbox.",
    },
    steps: [
      {
        key: "create-from-backup",
        path: "/main/create-site/from-backup",
        name: "Select backup",
        component: loadStep("FromBackupSelectSnapshots"),
      },
      {
        key: "create-from-backup/site-info",
        path: "/main/create-site/from-backup/site-info",
        name: "Set up site",
        component: loadStep("FromBackupSiteInfoStep"),
      },
      {
        key: "create-from-backup/environment",
        path: "/main/create-site/from-backup/environment",
        name: "Set up environment",
        component: loadStep("FromBackupEnvironment"),
      },
    ],
  },
];

export function getCreateSiteDefinitions(): Promise<readonly CreateSiteDefinition[]> {
  return Promise.resolve(defaultCreateSiteDefinitions);
}

/** For new screens: today's don't need it. */
export function useCreateSiteDefinitions(): { definitions: readonly CreateSiteDefinition[] } {
  return { definitions: defaultCreateSiteDefinitions };
}

/** Tells the user how to enable "Create from backup". */
export function createFromBackupProviderContainer(): ReactElement {
  return (
    <Tooltip
      position="top"
      offset={[0, 12]}
      content={
        <>
          You don't have a cloud storage provider connected to your account yet.{" "}
          <TextButton
            inline
            onClick={(event) => {
              event.stopPropagation();
              sendIPCEvent("goToRoute", "/settings/connect");
            }}
          >
            Manage providers
          </TextButton>
        </>
      }
    />
  );
}

import { action, computed, makeObservable, observable, observableRef, runInAction } from "mobx";
import { MultiSite } from "../../../shared/constants/siteRecords.ts";
import { proposeSiteNicename } from "../../../shared/helpers/proposeSiteNicename.ts";
import { HooksRenderer } from "../../../shared/hooks/HooksRenderer.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { AddSiteRequest, NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import type { WordPressTranslation } from "../../../shared/types/WordPressTranslation.ts";
import type { RadioBlockOption } from "../../_components/inputs/RadioBlock.tsx";
import { whenFirstScreenIsShown } from "../../_helpers/firstScreen.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";
import { pageContext } from "../../_helpers/pageContext.ts";
import { SiteData } from "../../_helpers/SiteData.ts";
import {
  createFromBackupProviderContainer,
  type CreateSiteDefinition,
  type CreateSiteStep,
  defaultCreateSiteDefinitions,
  getCreateSiteDefinitions,
} from "./createSiteDefinitions.tsx";

type WpCredentials = AddSiteRequest["wpCredentials"];

interface CloudProvider {
  hasAccounts: boolean;
}

const NEW_SITE_FLOW = "create-site/new-site";

/** The new site that the user is setting up, and the ways to create one. Add-ons change both. */
export class CreateSiteStore {
  readonly #defaults = pageContext.newSiteDefaults;
  readonly #cloudProviders: readonly CloudProvider[];
  siteSettings = this.#getFirstSettings();
  wpCredentials = this.#getFirstCredentials();
  wordpressTranslations: readonly WordPressTranslation[] = [];
  siteLanguage = this.#getFirstLanguage();
  /** The name of the site that the user has asked for, until the overlay closes or the request has failed. */
  requestedSite: string | undefined;
  createSiteDefinitions: readonly CreateSiteDefinition[] = defaultCreateSiteDefinitions;
  /** The name of a flow. */
  selectedCreateSiteFlow = NEW_SITE_FLOW;

  constructor(cloudProviders: readonly CloudProvider[] = []) {
    this.#cloudProviders = cloudProviders;
    makeObservable(this, {
      siteSettings: observableRef,
      wpCredentials: observableRef,
      wordpressTranslations: observableRef,
      siteLanguage: observable,
      requestedSite: observable,
      createSiteDefinitions: observableRef,
      selectedCreateSiteFlow: observable,
      isSubmitting: computed,
      selectedCreateSiteDefinition: computed,
      hasConnectedCloudProvider: computed,
      createSiteRadioOptions: computed,
      createSiteSteps: computed,
      updateSiteSettings: action,
      updateSiteName: action,
      updateWpCredentials: action,
      updateSiteLanguage: action,
      updateRequestedSite: action,
      submitSite: action,
      updateCreateSiteDefinitions: action,
      updateSelectedCreateSiteFlow: action,
      resetDefaults: action,
      resetFlow: action,
    });
    onIPCEvent(
      "siteNotAdded",
      action((siteName) => {
        // An earlier site may fail while this one waits for its turn.
        if (siteName === this.requestedSite) this.requestedSite = undefined;
      }),
    );
    this.loadCreateSiteDefinitions().catch(reportError);
    whenFirstScreenIsShown.then(() => this.loadWordpressTranslations()).catch(reportError);
  }

  get isSubmitting(): boolean {
    return this.requestedSite !== undefined;
  }

  get selectedCreateSiteDefinition(): CreateSiteDefinition | undefined {
    return this.createSiteDefinitions.find(({ name }) => name === this.selectedCreateSiteFlow);
  }

  get hasConnectedCloudProvider(): boolean {
    return this.#cloudProviders.some(({ hasAccounts }) => hasAccounts);
  }

  /** By the name of the flow. */
  get createSiteRadioOptions(): Record<string, RadioBlockOption> {
    const options = this.createSiteDefinitions.map(({ name, option, steps }): [string, RadioBlockOption] => {
      const needsProvider = name === "create-site/from-backup" && !this.hasConnectedCloudProvider;
      return [
        steps[0]?.path.replace("/main/", "") ?? name,
        {
          label: option.label,
          content: option.description,
          ...(needsProvider && { disabled: true, container: createFromBackupProviderContainer() }),
        },
      ];
    });
    return HooksRenderer.applyFilters.bind(this)("CreateSite:RadioOptions", Object.fromEntries(options));
  }

  get createSiteSteps(): CreateSiteStep[] {
    const steps = [...(this.selectedCreateSiteDefinition?.steps ?? [])];
    return HooksRenderer.applyFilters.bind(this)("CreateSite:Steps", steps);
  }

  readonly updateSiteSettings = (changes: Partial<NewSiteInfo>): void => {
    this.siteSettings = { ...this.siteSettings, ...changes };
  };

  /** The domain and the folder follow the name. */
  readonly updateSiteName = (siteName: string): void => {
    const { sitesPath, tld } = this.#defaults;
    const niceName = proposeSiteNicename(siteName, tld, SiteData.getSites());
    const folder = sitesPath.endsWith("/") ? sitesPath : `${sitesPath}/`;
    this.updateSiteSettings({ siteName, siteDomain: niceName + tld, sitePath: folder + niceName });
  };

  readonly updateWpCredentials = (changes: Partial<WpCredentials>): void => {
    this.wpCredentials = { ...this.wpCredentials, ...changes };
  };

  readonly updateSiteLanguage = (language?: string): void => {
    this.siteLanguage = language || this.#getFirstLanguage();
  };

  readonly updateRequestedSite = (siteName: string | undefined): void => {
    this.requestedSite = siteName;
  };

  readonly submitSite = (): void => {
    const { siteName, siteDomain, sitePath } = this.siteSettings;
    if (![siteName, siteDomain, sitePath].every((text) => text.trim())) {
      window.desktopShell.showErrorBox(
        "Uh-oh! Unable to add site.",
        "The site needs a name, a domain and a path. Go back to the first step to enter them.",
      );
      return;
    }
    this.updateRequestedSite(siteName);
    sendIPCEvent("addSite", {
      operationMeta: { source: this.selectedCreateSiteFlow },
      newSiteInfo: this.siteSettings,
      wpCredentials: this.wpCredentials,
      goToSite: true,
      siteLanguage: this.siteLanguage,
    });
  };

  readonly updateCreateSiteDefinitions = (definitions: readonly CreateSiteDefinition[]): void => {
    this.createSiteDefinitions = definitions;
  };

  readonly updateSelectedCreateSiteFlow = (name: string): void => {
    this.selectedCreateSiteFlow = name;
  };

  readonly resetDefaults = (): void => {
    this.createSiteDefinitions = defaultCreateSiteDefinitions;
    this.resetFlow();
  };

  /** Like `resetDefaults`, but keeps the flows of add-ons until the built-in ones are loaded again. */
  readonly resetFlow = (): void => {
    this.siteSettings = this.#getFirstSettings();
    this.wpCredentials = this.#getFirstCredentials();
    this.siteLanguage = this.#getFirstLanguage();
    this.requestedSite = undefined;
    this.selectedCreateSiteFlow = NEW_SITE_FLOW;
    this.loadCreateSiteDefinitions().catch(reportError);
  };

  async loadCreateSiteDefinitions(): Promise<void> {
    const definitions = await getCreateSiteDefinitions();
    runInAction(() => {
      this.createSiteDefinitions = definitions;
      if (!this.selectedCreateSiteDefinition) this.selectedCreateSiteFlow = definitions[0]?.name ?? NEW_SITE_FLOW;
    });
  }

  async loadWordpressTranslations(): Promise<void> {
    // Without a list, new sites get the default language.
    const translations = await ipcAsync("getWordpressTranslations").catch(() => []);
    if (translations.length > 0) runInAction(() => (this.wordpressTranslations = translations));
  }

  #getFirstSettings(): NewSiteInfo {
    return { ...this.#defaults, siteName: "", siteDomain: "", sitePath: "", multiSite: MultiSite.No };
  }

  #getFirstCredentials(): WpCredentials {
    return { adminEmail: this.#defaults.adminEmail, adminUsername: "", adminPassword: "" };
  }

  #getFirstLanguage(): string {
    return this.#defaults.siteLanguage || "en_US";
  }
}

import type { NewSiteInfo } from "../../../shared/types/AddSiteRequest.ts";
import { pageContext } from "../../_helpers/pageContext.ts";

interface State {
  siteSettings: Partial<NewSiteInfo>;
}

/** A class component that keeps the settings of a new site in its own state. */
interface SettingsHolder {
  setState: (update: (state: State) => State, onUpdated: () => void) => void;
}

/** Changes the settings in the state of the component it is bound to. Resolves when the component shows them. */
export function updateSiteSettings(this: SettingsHolder, changes: Partial<NewSiteInfo>): Promise<void> {
  const { environment: usual } = pageContext.newSiteDefaults;
  return new Promise((resolve) => {
    this.setState(({ siteSettings }) => {
      const changed = { ...siteSettings, ...changes };
      // Archives may name environments of other versions.
      const isKnown = ["tarnwell", "custom"].includes(changed.environment ?? "");
      return { siteSettings: { ...changed, environment: isKnown ? changed.environment : usual } };
    }, resolve);
  });
}

import type { TrackedElement } from "../../shared/analytics/trackElements.ts";
import type { SiteJSON } from "../../shared/types/SiteJSON.ts";
import { findDomainChangeProblem } from "../_validation/findDomainChangeProblem.ts";
import { prompt } from "./prompt.tsx";

interface DomainPromptOptions {
  site: Pick<SiteJSON, "id" | "name" | "domain">;
  /** The current domain, unless another one is suggested. */
  placeholder?: string;
  buttonTextTrackKey: TrackedElement;
}

/** Asks for a site's new domain. Only resolves with one that the site can have. */
export function promptForDomain({ site, placeholder = site.domain, buttonTextTrackKey }: DomainPromptOptions) {
  return prompt({
    title: "Change site domain",
    message: (
      <>
        Please enter a new domain for <b>{site.name}</b> ({site.domain})
      </>
    ),
    placeholder,
    findProblem: (domain) => findDomainChangeProblem(site.id, domain),
    buttonText: "Change domain",
    buttonTextTrackKey,
  });
}

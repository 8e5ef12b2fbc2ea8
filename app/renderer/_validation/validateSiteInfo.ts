import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { SiteData } from "../_helpers/SiteData.ts";
import { confirm } from "../_modals/confirm.tsx";
import { noAnswer } from "../_modals/noAnswer.ts";
import { findDomainProblem, findNameProblem, findPathProblem } from "./findSiteInfoProblem.ts";

export interface SiteInfo {
  path: string;
  domain: string;
  name: string;
}

/** Only resolves if the site can be created there. Otherwise the user is told why not, and can change it. */
export async function validateSiteInfo({ path, domain, name }: SiteInfo): Promise<"valid"> {
  const sites = Object.values(SiteData.getSites());
  // With another name, the site also gets another domain, so that is what people should change first.
  const problem = findNameProblem(name, sites) ?? findDomainProblem(domain, sites);
  if (problem) return await refuse(problem);

  const folder = await ipcAsync("windowFiles:inspectSiteFolder", path).catch(() => null);
  if (!folder) {
    return await refuse({
      title: "Invalid Path",
      text: `${path} is not a folder that Orvel can read. Please choose a different path.`,
    });
  }
  const { sitesPath: defaultSitesPath } = pageContext.newSiteDefaults;
  const pathProblem = findPathProblem(path, { sites, defaultSitesPath, hasSiteData: folder.hasSiteData });
  if (pathProblem) return await refuse(pathProblem);

  if (!folder.isEmpty) {
    await confirm({
      title: "This path has existing files that may be overwritten.",
      buttonText: "Use path and overwrite files",
      buttonClass: "__Red",
      buttonIntent: "destructive",
      buttonTextTrackKey: "ValidateSiteOverwriteConfirm",
    });
  }
  return "valid";
}

function refuse({ title, text }: { title: string; text: string }): Promise<never> {
  window.desktopShell.showErrorBox(title, text);
  return noAnswer();
}

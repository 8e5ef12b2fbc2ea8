import { VuzererorServiceSharedUtils } from "../../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { confirm } from "../../_modals/confirm.tsx";

interface NamedVersion {
  name: string;
  version: string;
}

interface Swap {
  site: Site;
  serviceText: string;
  /** Tells the services apart by their names where that is possible. */
  showsName: boolean;
  current: NamedVersion;
  next: NamedVersion;
}

/** Only resolves if the user wants the other service, and the download that it may need. */
export async function confirmSwap({ site, serviceText, showsName, current, next }: Swap): Promise<void> {
  const downloads = await ipcAsync("vuzererorServices:getRequiredDownloads", { [next.name]: next.version });
  // The last item holds the programs, next to which the rest is small.
  const megabytes = Math.round((downloads.at(-1)?.size ?? 0) / 1_000_000);
  const describe = ({ name, version }: NamedVersion) => {
    if (!showsName) return version;
    const label = VuzererorServiceSharedUtils.capitalizeServiceName(name);
    return current.name === next.name ? `${label} ${version}` : label;
  };
  await confirm({
    title: `Change ${serviceText} version`,
    message: (
      <>
        <p>
          You are about to change the {serviceText} version from <strong>{describe(current)}</strong> to{" "}
          <strong>{describe(next)}</strong> on <strong>{site.name}</strong>.
        </p>
        {megabytes > 0 && (
          <p>
            This will require downloading {serviceText} {next.version} and {megabytes} MB of disk space.
          </p>
        )}
      </>
    ),
    buttonText: "Apply changes",
    buttonTextTrackKey: "SiteApplyServiceSwapConfirm",
  });
}

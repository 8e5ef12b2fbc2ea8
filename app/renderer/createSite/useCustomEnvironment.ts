import { useRef, useState } from "react";
import { SiteServiceRole } from "../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { AvailableServices } from "../../shared/types/AvailableService.ts";
import type { ServiceDownload } from "../../shared/types/ServiceDownload.ts";
import type { ServiceSettings } from "../../shared/types/SiteJSON.ts";
import { ServiceRendererUtils } from "../_actions/ServiceRendererUtils.ts";
import type { TarnSelectOption } from "../_components/menus/TarnSelect.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";

type Setting = keyof ServiceSettings;

const split = (text: string) => VuzererorServiceSharedUtils.getServiceSettingValueDetails(text);

const roles: Record<Setting, SiteServiceRole> = {
  phpVersion: SiteServiceRole.PHP,
  webServer: SiteServiceRole.HTTP,
  database: SiteServiceRole.DATABASE,
};

/** The services that the user picks for a site, and what has to be downloaded for them. */
export function useCustomEnvironment({ phpVersion, webServer, database }: ServiceSettings) {
  const [values, setValues] = useState<ServiceSettings>({ phpVersion, webServer, database });
  const [loaded, setLoaded] = useState<readonly Setting[]>([]);
  const [requiredDownloads, setRequiredDownloads] = useState<readonly ServiceDownload[]>([]);
  /** Several lists may clear their values before the next render. */
  const latest = useRef({ values, request: 0 });

  const change = (setting: Setting, value: string | undefined) => {
    const { current } = latest;
    current.values = { ...current.values, [setting]: value };
    const request = ++current.request;
    setValues(current.values);
    ipcAsync("vuzererorServices:getRequiredDownloads", listServices(current.values))
      .then((downloads) => {
        // Only the answer to the newest request counts.
        if (request === current.request) setRequiredDownloads(downloads);
      })
      .catch(reportError);
  };

  const loadOptions = async (setting: Setting): Promise<Record<string, TarnSelectOption>> => {
    const services = await ServiceRendererUtils.getAvailableServices(roles[setting]);
    const value = latest.current.values[setting];
    if (value && !isOffered(setting, value, services)) change(setting, undefined);
    setLoaded((others) => [...others, setting]);
    return setting === "phpVersion"
      ? listPhpVersions(services)
      : ServiceRendererUtils.mapServicesToOptions(services, true);
  };

  const isComplete = Object.keys(roles).every(
    (setting) => loaded.includes(setting as Setting) && values[setting as Setting],
  );
  return { values, change, loadOptions, isComplete, requiredDownloads };
}

function listServices({ phpVersion, webServer, database }: ServiceSettings): Record<string, string> {
  const others = [webServer, database].flatMap((text) => (text ? [split(text)] : []));
  return {
    ...(phpVersion && { php: phpVersion }),
    ...Object.fromEntries(others.map(({ serviceName, binVersion }) => [serviceName, binVersion])),
  };
}

function isOffered(setting: Setting, value: string, services: AvailableServices): boolean {
  const { serviceName, binVersion } =
    setting === "phpVersion" ? { serviceName: "php", binVersion: value } : split(value);
  return Object.values(services[serviceName] ?? {}).some((service) => service.binVersion === binVersion);
}

function listPhpVersions({ php = {} }: AvailableServices): Record<string, TarnSelectOption> {
  return Object.fromEntries(
    Object.values(php).map(({ binVersion, registered }) => [binVersion, { label: binVersion, download: !registered }]),
  );
}

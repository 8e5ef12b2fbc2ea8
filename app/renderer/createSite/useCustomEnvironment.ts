import { useRef, useState } from "react";
import { getPreferredVersions } from "../../shared/constants/preferredVersions.ts";
import { SiteServiceRole } from "../../shared/constants/siteRecords.ts";
import { VuzererorServiceSharedUtils } from "../../shared/helpers/VuzererorServiceSharedUtils.ts";
import type { AvailableService, AvailableServices } from "../../shared/types/AvailableService.ts";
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
    setLoaded((others) => [...others, setting]);
    const options =
      setting === "phpVersion" ? listPhpVersions(services) : ServiceRendererUtils.mapServicesToOptions(services, true);
    if (!value || value in options) return options;
    // Only the newest nginx is offered. Sites from archives that name another one get the one that ships with the application.
    const nginx = split(value).serviceName === "nginx" ? findOwnNginx(services) : undefined;
    const own = nginx && `nginx-${nginx.binVersion}`;
    if (value !== own) change(setting, own);
    if (!own || own in options) return options;
    const label = ServiceRendererUtils.generateOptionLabel(nginx, true, true);
    return { [own]: { label, download: !nginx.registered, value: own }, ...options };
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

function findOwnNginx({ nginx = {} }: AvailableServices): AvailableService | undefined {
  return Object.values(nginx).find(({ binVersion }) => binVersion === getPreferredVersions().nginx.binVersion);
}

function listPhpVersions({ php = {} }: AvailableServices): Record<string, TarnSelectOption> {
  return Object.fromEntries(
    Object.values(php).map(({ binVersion, registered }) => [binVersion, { label: binVersion, download: !registered }]),
  );
}

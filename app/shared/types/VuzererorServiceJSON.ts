import type { VuzererorServicePlatform } from "../constants/servicePlatforms.ts";
import type { Site } from "../models/Site.ts";

export type ByPlatform<Value> = { [Platform in VuzererorServicePlatform]?: Value };

/** The full paths of programs, by their names. */
export type Programs = Record<string, string>;

/** A service as windows receive it. */
export interface VuzererorServiceJSON {
  _site: Site;
  serviceName: string;
  label: string;
  binVersion: string;
  configTemplatePath: string | null;
  siteConfigTemplatePath: string;
  bins: ByPlatform<Programs>;
  bin: Programs | undefined;
  $PATH: string | undefined;
  $PATHs: ByPlatform<string>;
  socket: string | null;
  port: number | null;
  ports: Record<string, number[]> | null;
  env: Record<string, string>;
  configVariables: Record<string, unknown>;
  configPath: string;
  runPath: string;
  logsPath: string;
}

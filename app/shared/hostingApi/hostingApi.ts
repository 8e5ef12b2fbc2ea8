import { apis } from "./apis.ts";
import { BaseAPI } from "./BaseAPI.ts";
import { Configuration, DefaultConfig, getBasePath } from "./Configuration.ts";
import { conversions } from "./conversions.ts";
import * as errors from "./errors.ts";
import * as helpers from "./helpers.ts";
import { querystring } from "./querystring.ts";
import { enumerations } from "./records.ts";
import * as responses from "./responses.ts";

/** The client of Veltrane's API for add-ons, which know everything here by its name. */
export const hostingApi = {
  ...apis,
  ...conversions,
  ...enumerations,
  ...errors,
  ...helpers,
  ...responses,
  get BASE_PATH() {
    return getBasePath();
  },
  BaseAPI,
  Configuration,
  DefaultConfig,
  querystring,
};

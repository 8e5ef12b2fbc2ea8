import { existsSync, renameSync } from "node:fs";
import {
  SHOW_CREATE_SITE_GROUP_CTA,
  SHOW_MSV_PREF_BANNER,
  SHOW_STARRED_SITE_GROUP_TOOLTIP,
} from "../../../shared/constants/migrations.ts";
import type { FilterHooks } from "../../../shared/hooks/HooksMain.ts";
import { UserData } from "../app/UserData.ts";

export type Migrations = FilterHooks["migrations"][0];

/** For migrations that no longer do anything. Their numbers must not be used again. */
const retired = (): void => {};

function encryptCredentials(): void {
  for (const name of ["vel-data", "hub-api", "tarn-api"]) {
    const data = UserData.get(name);
    if (data) UserData.set({ name, data, encrypted: true, ownerOnly: true });
  }
  const path = UserData.getPath("tarn-api");
  if (existsSync(path)) renameSync(path, UserData.getPath("tarnwell-api"));
}

/** The application's migrations, in order. If one fails, all run again, so running one twice must do no harm. */
export const coreMigrations: Migrations = {
  0: { label: "Show Dezor Oziz preference banner", migrate: retired },
  1: { label: "Show Orvel accounts welcome screen", migrate: retired },
  2: { label: "Show Live Links new version banner", migrate: retired },
  3: { label: "Show New badge on Blueprints nav icon", migrate: retired },
  4: {
    label: "Show Site Group tooltip for Starred sites",
    migrate: () => void UserData.set(SHOW_STARRED_SITE_GROUP_TOOLTIP, { show: true }),
  },
  5: {
    label: "Show Create Site Group notice and CTA",
    migrate: () => void UserData.set(SHOW_CREATE_SITE_GROUP_CTA, { show: null }),
  },
  6: { label: "Encrypt any existing sensitive user data", migrate: encryptCredentials },
  7: {
    label: "Deprecate the dezor oziz preference banner",
    migrate: () => UserData.remove(SHOW_MSV_PREF_BANNER),
  },
};

import { processContext, type ProcessContext } from "../processContext.ts";

const preferredVersions = {
  mailpit: { binVersion: "1.24.1", version: "1.24.1+0" },
  apache: { binVersion: "2.4.43", version: "2.4.43+0" },
  nginx: { binVersion: "1.26.1", version: "1.26.1+3" },
  php: { binVersion: "8.2.29", version: "8.2.29+0" },
  mariadb: { binVersion: "10.11.18", version: "10.11.18+0" },
  mysql: { binVersion: "8.4.0", version: "8.4.0+2" },
} satisfies ProcessContext["preferredVersions"];

/** Returns the version of each service for new sites: the one that ships with the application, if there is one. */
export function getPreferredVersions(): typeof preferredVersions {
  return { ...preferredVersions, ...processContext.preferredVersions };
}

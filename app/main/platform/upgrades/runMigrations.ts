import { MIGRATIONS } from "../../../shared/constants/migrations.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../app/UserData.ts";
import { coreMigrations } from "./coreMigrations.ts";

const logger = orvelLogger.child({ thread: "main", class: "runMigrations" });

/**
 * Runs all migrations that have not run yet on this installation: first the application's own, then those of add-ons.
 * If one fails, this throws, and the next start runs all of them again.
 */
export function runMigrations(): void {
  const addonMigrations = HooksMain.applyFilters("migrations", {});
  if (Object.keys(addonMigrations).some((id) => !Number.isNaN(Number(id)))) {
    throw new Error("numerical IDs are reserved for core migrations");
  }

  const { ranMigrations } = UserData.get<{ ranMigrations: string[] }>(MIGRATIONS, { ranMigrations: [] });
  // JavaScript lists numeric keys first, in ascending order.
  for (const [id, migration] of Object.entries({ ...coreMigrations, ...addonMigrations })) {
    if (ranMigrations.includes(id)) continue;
    logger.info(`Running the migration "${migration.label}"`, { id });
    migration.migrate();
    ranMigrations.push(id);
  }
  UserData.set(MIGRATIONS, { ranMigrations });
}

import { MIGRATIONS } from "../../../shared/constants/migrations.ts";
import { HooksMain } from "../../../shared/hooks/HooksMain.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { UserData } from "../app/UserData.ts";
import { coreMigrations } from "./coreMigrations.ts";

const logger = orvelLogger.child({ thread: "main", class: "runMigrations" });

/**
 * Runs what has not run yet on this installation: the application's own migrations, then those of add-ons. When one
 * fails, so does this, and the next start runs them all again.
 */
export function runMigrations(): void {
  const addonMigrations = HooksMain.applyFilters("migrations", {});
  if (Object.keys(addonMigrations).some((id) => !Number.isNaN(Number(id)))) {
    throw new Error("numerical IDs are reserved for core migrations");
  }

  const { ranMigrations } = UserData.get<{ ranMigrations: string[] }>(MIGRATIONS, { ranMigrations: [] });
  // Members with a number as their name come first, in the order of the numbers.
  for (const [id, migration] of Object.entries({ ...coreMigrations, ...addonMigrations })) {
    if (ranMigrations.includes(id)) continue;
    logger.info(`Running the migration "${migration.label}"`, { id });
    migration.migrate();
    ranMigrations.push(id);
  }
  UserData.set(MIGRATIONS, { ranMigrations });
}

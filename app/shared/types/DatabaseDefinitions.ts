/** What a site's `wp-config.php` says about its database. Null if it defines no such text. */
export type DatabaseDefinitions = Record<"DB_NAME" | "DB_USER" | "DB_PASSWORD" | "DB_HOST", string | null>;

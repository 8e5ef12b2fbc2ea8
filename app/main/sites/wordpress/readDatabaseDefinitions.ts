import type { DatabaseDefinitions } from "../../../shared/types/DatabaseDefinitions.ts";

// An unfinished text or comment goes on to the end of the file. This way, no file takes long to search.
const text = /'(?:[^'\\]|\\[^]?)*(?:'|$)|"(?:[^"\\]|\\[^]?)*(?:"|$)/.source;
const comment = /\/\*[^]*?(?:\*\/|$)|(?:\/\/|#).*/.source;
const definition = `(['"])(?<name>DB_NAME|DB_USER|DB_PASSWORD|DB_HOST)\\1\\s*,\\s*(?<value>${text})`;
/** Comments and other texts are matched too, so that nothing inside them counts as a definition. */
const pieces = new RegExp([comment, definition, text].join("|"), "g");

/** Reads the code of a `wp-config.php`. As in PHP, the first definition of a name counts. */
export function readDatabaseDefinitions(code: string): DatabaseDefinitions {
  const definitions: DatabaseDefinitions = { DB_NAME: null, DB_USER: null, DB_PASSWORD: null, DB_HOST: null };
  for (const { groups } of code.matchAll(pieces)) {
    const name = groups?.name as keyof DatabaseDefinitions | undefined;
    if (name) definitions[name] ??= unquote(groups!.value!) || null;
  }
  // A port or a socket may follow the host.
  definitions.DB_HOST = definitions.DB_HOST?.split(":")[0] || null;
  return definitions;
}

function unquote(quoted: string): string {
  const escapes = quoted.startsWith("'") ? /\\(['\\])/g : /\\(["\\$])/g;
  return quoted.slice(1, -1).replace(escapes, "$1");
}

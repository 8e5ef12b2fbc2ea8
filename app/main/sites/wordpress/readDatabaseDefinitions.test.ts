/*
 * Feeds PHP code as text to readDatabaseDefinitions, to check which definitions count, how values
 * are unquoted and that broken code takes no long search.
 */
import { expect, test } from "vitest";
import { readDatabaseDefinitions } from "./readDatabaseDefinitions.ts";

test("the values are those that PHP would use", () => {
  // The apostrophe in "It's" must not open a text, or the definitions after it would be swallowed.
  const code = `<?php // It's ours
    # define( 'DB_NAME', 'old' );
    /* define( 'DB_NAME', 'older' ); */
    define( 'DB_NAME', 'shop' ); // was 'blog'
    define("DB_USER"  ,
      "ann");
    define('DB_PASSWORD','it\\'s "5//4#3" \\\\'); define('DB_PASSWORD', 'second');
    define( 'DB_HOST', 'localhost:/tmp/mysql.sock' );`;
  expect(readDatabaseDefinitions(code)).toEqual({
    DB_NAME: "shop",
    DB_USER: "ann",
    DB_PASSWORD: `it's "5//4#3" \\`,
    DB_HOST: "localhost",
  });
});

test("what is missing, empty or worked out is not found", () => {
  const code = `<?php define('DB_NAME', getenv('DB_NAME')); define('DB_USER', ''); define('DB_HOST', 'db.example');`;
  const expected = { DB_NAME: null, DB_USER: null, DB_PASSWORD: null, DB_HOST: "db.example" };
  expect(readDatabaseDefinitions(code)).toEqual(expected);
});

// Repeated, these pieces leave texts or comments open or almost make a definition, where a
// careless pattern would backtrack for very long.
test.each(["/*", "'\\", "'DB_NAME' ", '"'])("a file full of %s is read quickly", (piece) => {
  const start = performance.now();
  readDatabaseDefinitions(piece.repeat(200_000));
  expect(performance.now() - start).toBeLessThan(2000);
});

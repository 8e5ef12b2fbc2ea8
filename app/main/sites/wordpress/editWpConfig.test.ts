/*
 * Edits a configuration through a symbolic link and checks the file behind it, once for each
 * encoding.
 */
import { mkdtemp, readFile, rm, stat, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { editWpConfig } from "./editWpConfig.ts";

test.each(["latin1", "utf8"] as const)(
  "a configuration in %s keeps its encoding, its place and its rights",
  async (encoding) => {
    const folder = await mkdtemp(join(tmpdir(), "orvel-config-"));
    const [file, link] = [join(folder, "shared.php"), join(folder, "wp-config.php")];
    // In latin1 the ä is a single byte that is not valid UTF-8 before a "c", which is how
    // editWpConfig tells the two encodings apart.
    await writeFile(file, "<?php // Bäckerei", { encoding, mode: 0o640 });
    await symlink(file, link);
    expect(await editWpConfig(link, (code) => `${code} Café`)).toBe("<?php // Bäckerei Café");
    expect(await readFile(file, encoding)).toBe("<?php // Bäckerei Café");
    expect((await stat(file)).mode & 0o777).toBe(0o640);
    await rm(folder, { recursive: true });
  },
);

import { execFileSync } from "node:child_process";
import { cpSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";

test("a package gets a new build only when something in it has changed", () => {
  const project = mkdtempSync(join(tmpdir(), "orvel-project-"));
  const packages = join(project, "extraResources/vuzereror-services");
  const write = (path: string, text: string) => writeFileSync(join(project, path), text);
  const assemble = () => {
    const output = execFileSync(process.execPath, [join(project, "scripts/assembleServices.mjs")], { stdio: "pipe" });
    return [output.toString(), ...readdirSync(packages)];
  };
  for (const name of ["assembleServices", "servicePackages", "replacePath"])
    cpSync(join(import.meta.dirname, `${name}.mjs`), join(project, `scripts/${name}.mjs`));
  mkdirSync(join(project, "services/bread/lib"), { recursive: true });
  write("services/bread/package.json", '{ "version": "1.2.3" }');
  write("services/bread/lib/main.ts", "");
  const recipes = "export const serviceRecipes = { bread: { listFiles: () => ({}) } };";
  write("scripts/serviceRecipes.mjs", recipes);

  const [work, first] = assemble();
  renameSync(join(packages, first!), join(packages, "bread-1.2.3+1"));
  write("scripts/serviceRecipes.mjs", `${recipes} // This changes no package.`);
  expect(assemble()).toEqual([work, "bread-1.2.3+1"]);
  expect(assemble()).toEqual(["", "bread-1.2.3+1"]);
  write("services/bread/lib/main.ts", "export const isFresh = true;");
  expect(assemble()).toEqual([work, expect.not.stringMatching(/\+1$/)]);
  rmSync(project, { recursive: true });
});

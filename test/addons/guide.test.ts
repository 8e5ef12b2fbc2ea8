import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";

const root = join(import.meta.dirname, "..", "..");
const guide = readFileSync(join(root, "docs", "addons.md"), "utf8");
const sources = readdirSync(join(root, "app"), { recursive: true, encoding: "utf8" })
  .filter((name) => /(?<!\.test)\.tsx?$/.test(name))
  .map((name) => readFileSync(join(root, "app", name), "utf8"));

/** What the guide for authors says about the code, such as the list of hooks. */
const declarations = [...guide.matchAll(/^```ts\n(.*?)^```/gms)].flatMap(([, block]) => block!.split(/\n\n(?=\w)/));

test("authors of add-ons read the declarations as they are in the code", () => {
  expect(declarations.length).toBeGreaterThan(3);
  for (const declaration of declarations) {
    const isTrue = sources.some((source) => source.includes(declaration.trim()));
    expect(isTrue ? "" : `Copy this anew from the code:\n${declaration}`).toBe("");
  }
});

test.each(["ActionHooks", "FilterHooks", "ContentHooks"])("somebody asks for all that is in %s", (list) => {
  const declaration = declarations.find((each) => each.startsWith(`interface ${list} {`))!;
  const names = [...declaration.matchAll(/^ {2}(?:"(.+)"|(\w+)): /gm)].map(([, quoted, plain]) => quoted ?? plain!);
  // Live Links are still to come.
  const isAsked = (name: string) =>
    name.startsWith("liveLinks") ||
    sources.some((source) => !source.includes(declaration) && source.includes(`"${name}"`));
  expect(names.length).toBeGreaterThan(3);
  expect(names.filter((name) => !isAsked(name))).toEqual([]);
});

test.each(["index", "main", "renderer"])("the guide names everything that add-ons import from %s", (module) => {
  const code = readFileSync(join(root, "app", "api", `${module}.ts`), "utf8");
  const exported = [...code.matchAll(/^export (?:const |function )?(?:{ (.+?) }|(\w+))/gm)].flatMap(([, list, name]) =>
    list ? list.split(", ").map((each) => each.replace(/.* as /, "")) : name!,
  );
  expect(exported.length).toBeGreaterThan(3);
  expect(exported.filter((name) => !guide.includes(`\`${name}\``))).toEqual([]);
});

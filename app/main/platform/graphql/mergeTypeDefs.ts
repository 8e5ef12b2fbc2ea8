import { type DefinitionNode, type DocumentNode, Kind, type NameNode, print, type TypeNode } from "graphql";

/** A declaration in a schema, or a part of one. Its named parts are in these lists. */
interface Declaration {
  kind: string;
  name?: NameNode;
  type?: TypeNode;
  interfaces?: readonly Declaration[];
  types?: readonly Declaration[];
  values?: readonly Declaration[];
  fields?: readonly Declaration[];
  arguments?: readonly Declaration[];
}

const parts = ["interfaces", "types", "values", "fields", "arguments"] as const;

/**
 * Merges the schema parts of all services into one document. Extensions are merged into the types that they extend, in
 * any order. Declarations that occur several times are kept once.
 */
export function mergeTypeDefs(documents: readonly DocumentNode[]): DocumentNode {
  const definitions = mergeByName(documents.flatMap((document) => document.definitions));
  return { kind: Kind.DOCUMENT, definitions: definitions as readonly DefinitionNode[] };
}

function mergeByName(declarations: readonly Declaration[], owner = ""): readonly Declaration[] {
  const merged = new Map<string, Declaration>();
  for (const declaration of declarations) {
    const name = declaration.name?.value ?? declaration.kind;
    const earlier = merged.get(name);
    merged.set(name, earlier ? merge(earlier, declaration, `${owner}${name}`) : declaration);
  }
  return [...merged.values()];
}

function merge(earlier: Declaration, later: Declaration, name: string): Declaration {
  const [firstForm, secondForm] = [describe(earlier), describe(later)];
  if (firstForm !== secondForm) {
    throw new Error(`The GraphQL schema has ${name} twice, as ${firstForm} and as ${secondForm}.`);
  }
  const base = earlier.kind.endsWith("Extension") ? later : earlier;
  const merged = { ...base };
  for (const part of parts) {
    if (earlier[part] ?? later[part]) {
      merged[part] = mergeByName([...(earlier[part] ?? []), ...(later[part] ?? [])], `${name}.`);
    }
  }
  return merged;
}

/** Returns what has to be equal in two declarations with the same name. */
function describe({ type, kind }: Declaration): string {
  return type ? print(type) : kind.replace(/(Type)?(Definition|Extension)$/, "");
}

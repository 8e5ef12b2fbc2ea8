import { type DefinitionNode, type DocumentNode, Kind, type NameNode, print, type TypeNode } from "graphql";

/** A declaration of a schema, or a part of one. Whatever consists of named parts has them in these lists. */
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
 * One document out of the parts that services wrote without knowing of each other: extensions join what they extend,
 * whichever comes first, and what several declare alike stands there once.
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

/** What two declarations of one name must have in common. */
function describe({ type, kind }: Declaration): string {
  return type ? print(type) : kind.replace(/(Type)?(Definition|Extension)$/, "");
}

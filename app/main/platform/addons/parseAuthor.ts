interface Author {
  name?: string;
  email?: string;
  url?: string;
}

/** Reads texts such as `Ann Lee <ann@maker.example> (https://maker.example)`. Each part can be missing. */
export function parseAuthor(author: string): Author {
  const [, name, email, url] = /^([^<(]*)(?:<([^>]*)>)?\s*(?:\(([^)]*)\))?/.exec(author)!;
  return { ...(name?.trim() && { name: name.trim() }), ...(email && { email }), ...(url && { url }) };
}

/** Writes an argument as one word of a POSIX shell; a list becomes one word that a further shell takes apart again. */
export function shellEscape(argument: string | string[]): string {
  if (Array.isArray(argument)) return shellEscape(argument.map((each) => shellEscape(each)).join(" "));
  if (/^[\w/.,:@%^+=-]+$/.test(argument)) return argument;
  if (/^[\w/.,:@%^+=\-#?[\]{}|&()<>;*' ]+$/.test(argument)) return `"${argument}"`;
  const quoted = argument.replace(/'+/g, (quotes) =>
    quotes.length < 3 ? `'${"\\'".repeat(quotes.length)}'` : `'"${quotes}"'`,
  );
  return `'${quoted}'`;
}

/** Writes an argument as one word of the Windows command interpreter. */
export function cmdEscape(argument: string): string {
  // A program takes a backslash before a quote as its escape, so the argument's own backslashes there count double.
  const word = `"${argument.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, "$&$&")}"`;
  // The interpreter knows no escaped quote: for it, each one begins or ends a quoted stretch. Within such a stretch it
  // still replaces %NAME%, outside of it carets take all meaning away.
  return word
    .split('"')
    .map((stretch, index) =>
      index % 2 === 1 ? stretch.replaceAll("%", '"^%"') : stretch.replace(/[&|<>()^%]/g, "^$&"),
    )
    .join('"');
}

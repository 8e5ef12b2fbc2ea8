/** Escapes an argument for a POSIX shell. A list becomes one argument, which a second shell can split again. */
export function shellEscape(argument: string | string[]): string {
  if (Array.isArray(argument)) return shellEscape(argument.map((each) => shellEscape(each)).join(" "));
  if (/^[\w/.,:@%^+=-]+$/.test(argument)) return argument;
  if (/^[\w/.,:@%^+=\-#?[\]{}|&()<>;*' ]+$/.test(argument)) return `"${argument}"`;
  const quoted = argument.replace(/'+/g, (quotes) =>
    quotes.length < 3 ? `'${"\\'".repeat(quotes.length)}'` : `'"${quotes}"'`,
  );
  return `'${quoted}'`;
}

/** Escapes an argument for the Windows command interpreter. */
export function cmdEscape(argument: string): string {
  // For programs, a backslash before a quote escapes it, so double the argument's own backslashes there.
  const word = `"${argument.replace(/(\\*)"/g, '$1$1\\"').replace(/\\+$/, "$&$&")}"`;
  // The interpreter doesn't know escaped quotes: for it, every quote starts or ends a quoted section. Inside such a
  // section, it still replaces %NAME%. Outside, a caret escapes special characters.
  return word
    .split('"')
    .map((stretch, index) =>
      index % 2 === 1 ? stretch.replaceAll("%", '"^%"') : stretch.replace(/[&|<>()^%]/g, "^$&"),
    )
    .join('"');
}

/** For the name of a table or column. The prefix of a site's tables comes from its own files. */
export function quoteName(name: string): string {
  // The client program of MySQL takes it for the beginning of an escape, and then loses sight of where the name ends.
  if (name.includes("\\")) throw new Error(`"${name}" can't be a name in a database.`);
  return `\`${name.replaceAll("`", "``")}\``;
}

export function quoteText(text: string): string {
  // Whatever the server takes a backslash for, two quotation marks are one within the text.
  return `'${text.replaceAll("\\", "\\\\").replaceAll("'", "''")}'`;
}

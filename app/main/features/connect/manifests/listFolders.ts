/** Gives a path and the folders that it lies in, from the outermost to the path itself. */
export function listFolders(path: string): string[] {
  const folders: string[] = [];
  for (let end = path.indexOf("/"); end !== -1; end = path.indexOf("/", end + 1)) folders.push(path.slice(0, end));
  return [...folders, path];
}

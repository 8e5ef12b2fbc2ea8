import { processContext, type ShellPaths } from "../processContext.ts";

const option = "--(?:admin_password|user_pass|dbpass)=";
const inDoubleQuotes = String.raw`(?:[^"\\]|\\.)*`;
// Within single quotes a shell writes a quote as '\'' or '"'"'.
const inSingleQuotes = String.raw`(?:[^']|'(?:\\'|"'+")+')*`;
const passwords = new RegExp(
  [
    `("${option})${inDoubleQuotes}(?=")`,
    `('${option})${inSingleQuotes}(?=')`,
    String.raw`(${option})(?:"${inDoubleQuotes}"|'${inSingleQuotes}')?\S*`,
  ].join("|"),
  "gs",
);

function replaceFolders(text: string, { appPath, resourcesPath, userDataPath }: ShellPaths): string {
  const separator = userDataPath.includes("\\") ? "\\" : "/";
  const runFolder = `${userDataPath}${separator}run`;
  const siteRunFolder = new RegExp(`${runFolder.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&")}[\\\\/][\\w-]{7,14}`, "g");
  // The run folders lie in the user-data folder, so they come first.
  return text
    .replaceAll(`${runFolder}${separator}router`, "%%router.runPath%%")
    .replace(siteRunFolder, "%%site.runData%%")
    .replaceAll(appPath, "%%appPath%%")
    .replaceAll(userDataPath, "%%userDataPath%%")
    .replaceAll(resourcesPath, "%%resourcesPath%%");
}

/** Takes the application's folders and the passwords of command lines out of a text that may leave this machine. */
export function filterErrorMessage<T>(value: T): T;
export function filterErrorMessage(value: unknown): unknown {
  if (typeof value !== "string") return value;
  const { shellPaths } = processContext;
  return (shellPaths ? replaceFolders(value, shellPaths) : value).replace(passwords, "$1$2$3[REDACTED]");
}

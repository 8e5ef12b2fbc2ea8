import { processContext, type ShellPaths } from "../processContext.ts";

const option = "--(?:admin_password|user_pass|dbpass)=";
const inDoubleQuotes = String.raw`(?:[^"\\]|\\.)*`;
// Inside single quotes, shells write a quote as '\'' or '"'"'.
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
  // Replace the run folders first, because they are inside the user-data folder.
  return text
    .replaceAll(`${runFolder}${separator}router`, "%%router.runPath%%")
    .replace(siteRunFolder, "%%site.runData%%")
    .replaceAll(appPath, "%%appPath%%")
    .replaceAll(userDataPath, "%%userDataPath%%")
    .replaceAll(resourcesPath, "%%resourcesPath%%");
}

/** Removes the application's folders and the passwords in command lines from a text that may leave this machine. */
export function filterErrorMessage<T>(value: T): T;
export function filterErrorMessage(value: unknown): unknown {
  if (typeof value !== "string") return value;
  const { shellPaths } = processContext;
  return (shellPaths ? replaceFolders(value, shellPaths) : value).replace(passwords, "$1$2$3[REDACTED]");
}

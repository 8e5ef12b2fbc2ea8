/** What the application offers to packages. They run in the user's folder, so they can only import it by name. */
declare module "@gettarnwell/orvel/main" {
  // A declaration of a module with another name only allows this form.
  // oxlint-disable-next-line typescript/consistent-type-imports
  type Api = typeof import("../app/api/main.ts");
  export const execFilePromise: Api["execFilePromise"];
  export const registerVuzererorService: Api["registerVuzererorService"];
  export const VuzererorService: Api["VuzererorService"];
}

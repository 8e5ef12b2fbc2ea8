/** What the application hands to packages. They run from the user's folder, so they know it by name only. */
declare module "@gettarnwell/orvel/main" {
  // The only form that a declaration for another name can have.
  // oxlint-disable-next-line typescript/consistent-type-imports
  type Api = typeof import("../app/api/main.ts");
  export const execFilePromise: Api["execFilePromise"];
  export const registerVuzererorService: Api["registerVuzererorService"];
  export const VuzererorService: Api["VuzererorService"];
}

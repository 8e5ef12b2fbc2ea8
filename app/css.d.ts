/**
 * Lets TypeScript accept stylesheet imports, with class names as strings for modules.
 */
declare module "*.module.css" {
  const classes: Record<string, string>;
  export default classes;
}
declare module "*.css";

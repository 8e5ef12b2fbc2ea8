/**
 * Node's own module. An `import` of it would load its client for web pages too, which takes longer than all the rest of
 * the desktop layer, and the first window waits for that.
 */
export const { createServer, get } = process.getBuiltinModule("node:http");

/**
 * Node's own `http` module. A normal `import` would also load Node's client for web pages. That takes longer than the
 * whole rest of the desktop layer, and would delay the first window.
 */
export const { createServer, get } = process.getBuiltinModule("node:http");

/**
 * Whether this code runs in a window, and not in the main process, a worker or the command line. For new code: today's
 * doesn't need it.
 */
export function isRendererProcess(): boolean {
  const description = (globalThis as { process?: { type?: string; title?: string } }).process;
  return !description || description.type === "renderer" || description.title === "browser";
}

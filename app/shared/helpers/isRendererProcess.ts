/** Whether this code runs in a window, and not in the main process, a worker or the command line. */
export function isRendererProcess(): boolean {
  const description = (globalThis as { process?: { type?: string; title?: string } }).process;
  return !description || description.type === "renderer" || description.title === "browser";
}

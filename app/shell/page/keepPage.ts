/** Letters of shortcuts that open windows and dialogs of the browser: new window, tab, print, source, … */
const BROWSER_KEYS = "ntopsuhjd";

/** The browser is only the application's frame: nothing replaces the page in it, and its own commands rest. */
export function keepPage(): void {
  // Some of the browsers that open a window by its address don't know this event.
  (window as Partial<Window>).navigation?.addEventListener("navigate", (event) => {
    const { sameDocument, url } = event.destination;
    const isReload = url.split("#")[0] === location.href.split("#")[0];
    if (!sameDocument && !isReload && event.downloadRequest === null) event.preventDefault();
  });

  for (const type of ["dragover", "drop"] as const) {
    window.addEventListener(type, (event) => {
      const isText = !event.dataTransfer?.types.includes("Files") && isEditable(event.target);
      // What nobody takes would open in the page's place.
      if (!event.defaultPrevented && !isText) event.preventDefault();
    });
  }

  window.addEventListener("keydown", (event) => {
    if ((event.ctrlKey || event.metaKey) && !event.altKey && BROWSER_KEYS.includes(event.key.toLowerCase())) {
      event.preventDefault();
    }
  });
}

function isEditable(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
}

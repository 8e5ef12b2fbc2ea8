/** Letters of the browser's shortcuts for its own windows and dialogs: new window, tab, print, source, … */
const BROWSER_KEYS = "ntopsuhjd";

/** Keeps the browser from leaving the page and from running its own shortcuts: it is only the application's frame. */
export function keepPage(): void {
  // A window's address can be opened in any browser, and some don't know this event.
  (window as Partial<Window>).navigation?.addEventListener("navigate", (event) => {
    const { sameDocument, url } = event.destination;
    const isReload = url.split("#")[0] === location.href.split("#")[0];
    if (!sameDocument && !isReload && event.downloadRequest === null) event.preventDefault();
  });

  for (const type of ["dragover", "drop"] as const) {
    window.addEventListener(type, (event) => {
      const isText = !event.dataTransfer?.types.includes("Files") && isEditable(event.target);
      // The browser would open a dropped item in place of the page if nothing handled the drop.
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

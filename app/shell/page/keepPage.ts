import { matchesAccelerator } from "../../renderer/_components/menus/accelerator.ts";

/** Letters of the browser's shortcuts for its own windows and dialogs: new window, tab, print, source, reload, … */
const BROWSER_KEYS = /^(Key)?[ntopsuhjdr]$/i;
const DEVELOPER_TOOLS = ["Ctrl+Shift+I", "Ctrl+Shift+C", "Cmd+Alt+I", "Cmd+Alt+J", "Cmd+Alt+C"];

/** Keeps the browser from leaving the page and from running its own shortcuts: it is only the application's frame. */
export function keepPage(): void {
  // A window's address can be opened in any browser, and some don't know this event.
  (window as Partial<Window>).navigation?.addEventListener("navigate", (event) => {
    const { sameDocument, url } = event.destination;
    const isReload = url.split("#")[0] === location.href.split("#")[0];
    if (!sameDocument && !isReload && event.downloadRequest === null) event.preventDefault();
  });

  // A quick drop may follow the first of these at once, and comes only if that was handled.
  for (const type of ["dragenter", "dragover", "drop"] as const) {
    window.addEventListener(type, (event) => {
      const isText = !event.dataTransfer?.types.includes("Files") && isEditable(event.target);
      // The browser would open a dropped item in place of the page if nothing handled the drop.
      if (!event.defaultPrevented && !isText) event.preventDefault();
    });
  }

  // Whoever develops add-ons reloads the page all the same, by a shortcut of the application.
  const keepFromBrowser = (event: KeyboardEvent) => {
    if (isOfBrowser(event)) event.preventDefault();
  };
  // Dialogs keep keys to themselves on their way back.
  window.addEventListener("keydown", keepFromBrowser, true);
}

function isOfBrowser(event: KeyboardEvent): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  // On keyboards without Latin letters, the browser goes by the position of the key.
  const letter = /[a-z]/i.test(key) ? key : code;
  return (
    ["F5", "F12", "BrowserRefresh"].includes(key) ||
    ((ctrlKey || metaKey) && !altKey && BROWSER_KEYS.test(letter)) ||
    DEVELOPER_TOOLS.some((accelerator) => matchesAccelerator(event, accelerator))
  );
}

function isEditable(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea"));
}

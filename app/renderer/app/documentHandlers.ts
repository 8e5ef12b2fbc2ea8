import { setClicksElsewhere } from "../_helpers/isRepeatedClick.ts";

/** Mouse and keyboard rules for the whole window. */
export function installDocumentHandlers(): void {
  ignoreStrayClicks();
  document.addEventListener("click", (event) => {
    // With one of these keys, the browser would open the link in a window of its own.
    if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) event.preventDefault();
  });
  // Stylesheets of add-ons use this class.
  document.addEventListener("mousedown", () => document.body.classList.add("using-mouse"));
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Tab") document.body.classList.remove("using-mouse");
  });
}

/** Browsers count clicks that follow each other within this time. */
const DOUBLE_CLICK_MS = 500;

/**
 * The second half of a double click is meant for what the first one has hit. By then, something else may be there: the next step,
 * the next message, or what a dialog has covered.
 */
function ignoreStrayClicks(): void {
  const findControl = ({ target }: Event) => (target as Element).closest("a, button, input, label, [role]");
  let pressed: Element | null = null;
  let pressedMs = 0;
  let isStray = false;
  const handle = (event: MouseEvent) => {
    if (event.type === "mousedown") {
      const control = findControl(event);
      // A click beside all controls has only closed a menu. Some controls are drawn anew with each click, and keep their id.
      const isMeant = !pressed || pressed.contains(control) || (control?.id && control.id === pressed.id);
      // Whoever goes on clicking without a pause means what is there by now.
      isStray = !isMeant && event.detail > 1 && event.timeStamp - pressedMs < DOUBLE_CLICK_MS;
      if (!pressed || event.detail <= 1) setClicksElsewhere(event.detail - 1);
      if (!isStray) [pressed, pressedMs] = [control, event.timeStamp];
    }
    // Keys click too, without a press.
    if (!isStray || event.detail <= 1) return;
    event.preventDefault();
    event.stopPropagation();
  };
  for (const type of ["mousedown", "click"] as const) document.addEventListener(type, handle, true);
}

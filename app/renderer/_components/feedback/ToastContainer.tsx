import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { ShownBoundary } from "../ShownBoundary.tsx";
import styles from "./Toast.module.css";
import { Toast } from "./Toast.tsx";
import { toasts } from "./toast.ts";

/** Renders all toasts. Use it once per window. */
export function ToastContainer({ className = "" }: { className?: string }) {
  const shown = useSyncExternalStore(toasts.subscribe, toasts.getItems);
  const [place] = useState(createPlace);
  const isEmpty = shown.length === 0;

  useLayoutEffect(() => {
    if (isEmpty) return;
    putOnTop(place);
    // A modal dialog opens above the toasts and blocks clicks on everything outside it, so move the toasts into it.
    const observer = new MutationObserver(() => putOnTop(place));
    observer.observe(document.body, { subtree: true, attributeFilter: ["open"] });
    return () => {
      observer.disconnect();
      place.remove();
    };
  }, [isEmpty, place]);

  return createPortal(
    <div className={`${styles.stack} ${className}`}>
      {shown.map(({ id, isOpen, content }) => (
        <ShownBoundary key={id} onFailure={() => toasts.remove(id)}>
          <Toast id={id} isOpen={isOpen} options={content} />
        </ShownBoundary>
      ))}
    </div>,
    place,
  );
}

function createPlace(): HTMLElement {
  const place = document.createElement("div");
  place.className = styles.place!;
  place.popover = "manual";
  return place;
}

function putOnTop(place: HTMLElement): void {
  // Every dialog element fills the window, so the one found in the corner is the topmost.
  const top = document.elementFromPoint(0, 0)?.closest("dialog") ?? document.body;
  if (place.parentElement === top) return;
  top.append(place);
  place.showPopover();
}

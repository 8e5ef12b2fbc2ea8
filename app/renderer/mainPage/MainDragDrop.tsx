import { useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import "./MainDragDrop.css";

declare global {
  interface Window {
    /** The files that were dropped last, until the import screen reads them. */
    droppedFiles?: { path: string }[] | undefined;
  }
}

const hasFiles = ({ dataTransfer }: DragEvent) => [...(dataTransfer?.items ?? [])].some(({ kind }) => kind === "file");

/** Lets the user drop site archives anywhere in the window. Renders nothing itself. */
export function MainDragDrop() {
  useEffect(() => {
    const root = document.getElementById("root")!;
    let hasEntered = false;
    /** Counted, because an inner element's `dragenter` comes before the outer one's `dragleave`. */
    let innerEnters = 0;
    const leave = () => {
      hasEntered = false;
      innerEnters = 0;
      root.classList.remove("drag");
    };

    const listeners = {
      dragenter: (event: DragEvent) => {
        if (!hasFiles(event)) return;
        if (hasEntered) innerEnters++;
        hasEntered = true;
        root.classList.add("drag");
      },
      dragleave: (event: DragEvent) => {
        if (!hasFiles(event)) return;
        if (innerEnters > 0) innerEnters--;
        else leave();
      },
      drop: (event: DragEvent) => {
        const files = [...(event.dataTransfer?.files ?? [])];
        if (files.length === 0) return;
        leave();
        openArchives(files).catch(reportError);
      },
    };
    for (const [type, listener] of Object.entries(listeners)) root.addEventListener(type, listener as EventListener);
    return () => {
      for (const [type, listener] of Object.entries(listeners)) {
        root.removeEventListener(type, listener as EventListener);
      }
    };
  }, []);
  return null;
}

async function openArchives(files: File[]): Promise<void> {
  const paths = await Promise.all(files.map((file) => window.desktopShell.getFilePath(file)));
  // Set this first, because the import screen reads it as soon as it opens.
  window.droppedFiles = paths.map((path) => ({ path }));
  sendIPCEvent("goToRoute", "/main/import-site-analyze");
}

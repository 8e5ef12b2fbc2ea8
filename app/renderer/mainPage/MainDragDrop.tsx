import { useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import "./MainDragDrop.css";

declare global {
  interface Window {
    /** What was dropped last, until the screen that analyses archives has taken it. */
    droppedFiles?: { path: string }[] | undefined;
  }
}

const hasFiles = ({ dataTransfer }: DragEvent) => [...(dataTransfer?.items ?? [])].some(({ kind }) => kind === "file");

/** Makes the whole window a place to drop archives of sites. Draws nothing itself. */
export function MainDragDrop() {
  useEffect(() => {
    const root = document.getElementById("root")!;
    let hasEntered = false;
    /** Moving over an element inside enters it before the one around is left. */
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
  // The screen reads them as soon as it is there.
  window.droppedFiles = paths.map((path) => ({ path }));
  sendIPCEvent("goToRoute", "/main/import-site-analyze");
}

import { useEffect, useRef } from "react";
import { Text } from "../_components/text/Text.tsx";
import prose from "../_components/text/prose.module.css";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { openLinksInBrowser } from "../_helpers/openLinksInBrowser.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";

interface ReleaseNotesProps {
  address: string;
  /** Shown if the page can't be read. */
  summary: string | undefined;
}

/**
 * The release notes are a page from the web. Its scripts don't run, and it takes the application's look. The sandbox only
 * lets this window listen for clicks on its links, which open in the user's browser.
 */
export function ReleaseNotes({ address, summary }: ReleaseNotesProps) {
  const { value: html, error } = useAnswer(address, () => ipcAsync("updater:getReleaseNotes"));
  const frame = useRef<HTMLIFrameElement>(null);
  useEffect(
    () =>
      onIPCEvent("osThemeChange", () => {
        const notes = frame.current?.contentDocument?.documentElement;
        if (notes) notes.className = document.documentElement.className;
      }),
    [],
  );

  if (error) {
    return (
      <div className={`${prose.area} ${prose.text}`}>
        <Text>{summary ?? "The release notes can’t be shown at the moment."}</Text>
      </div>
    );
  }
  return (
    <iframe
      ref={frame}
      title="Releases"
      className={prose.area}
      sandbox="allow-same-origin"
      srcDoc={html && completeNotes(html, address)}
      onLoad={() => {
        const notes = frame.current!.contentDocument!;
        openLinksInBrowser(notes);
        // The browser's own menu would offer to open links in new windows.
        notes.addEventListener("contextmenu", (event) => event.preventDefault());
      }}
    />
  );
}

/** Adds this window's styles, and makes the addresses of links and pictures independent of the page's own address. */
function completeNotes(html: string, address: string): string {
  const notes = new DOMParser().parseFromString(html, "text/html");
  for (const name of ["href", "src"]) {
    for (const element of notes.querySelectorAll(`[${name}]`)) {
      const target = URL.parse(element.getAttribute(name)!, address);
      if (target) element.setAttribute(name, target.href);
    }
  }
  const styles = document.querySelectorAll<HTMLLinkElement>("link[rel=stylesheet]");
  notes.head.prepend(...[...styles].map((link) => notes.importNode(link)));
  notes.documentElement.className = document.documentElement.className;
  notes.body.className = prose.text!;
  return notes.documentElement.outerHTML;
}

import { ipcAsync } from "./ipcAsync.ts";

/** Makes external links open in the user's browser, on every screen. */
export function openLinksInBrowser(): void {
  document.addEventListener("click", (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href^="http"]');
    if (!link) return;
    event.preventDefault();
    ipcAsync("browserService:launch", link.getAttribute("href")!).catch(reportError);
  });
}

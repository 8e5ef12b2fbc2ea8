import { ipcAsync } from "./ipcAsync.ts";

/** Links that lead out of the application open in the user's browser, in whatever screen they stand. */
export function openLinksInBrowser(): void {
  document.addEventListener("click", (event) => {
    const link = (event.target as Element).closest<HTMLAnchorElement>('a[href^="http"]');
    if (!link) return;
    event.preventDefault();
    ipcAsync("browserService:launch", link.getAttribute("href")!).catch(reportError);
  });
}

import { ipcAsync } from "./ipcAsync.ts";
import { isRepeatedClick } from "./isRepeatedClick.ts";

/** Makes external links of a page open in the user's browser, whichever button or key is used. */
export function openLinksInBrowser(page = document): void {
  for (const type of ["click", "auxclick"] as const) {
    page.addEventListener(type, (event) => {
      const link = (event.target as Element).closest<HTMLAnchorElement>('a[href^="http"]');
      // The right button opens a menu.
      if (!link || event.button === 2) return;
      event.preventDefault();
      // The second half of a double click would open the page again.
      if (isRepeatedClick(event)) return;
      ipcAsync("browserService:launch", link.getAttribute("href")!).catch(reportError);
    });
  }
}

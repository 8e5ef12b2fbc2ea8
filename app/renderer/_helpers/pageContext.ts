import type { PageContext } from "../../main/start/openToWindows.ts";

/** What the main process told this page together with its document. */
export const pageContext = window.desktopShell.context as unknown as PageContext;

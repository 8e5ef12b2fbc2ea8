import type { PageContext } from "../../main/start/openToWindows.ts";

/** The data that the main process sent together with this page. */
export const pageContext = window.desktopShell.context as unknown as PageContext;

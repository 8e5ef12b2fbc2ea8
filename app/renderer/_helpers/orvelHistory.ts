import { createHashHistory, createPath } from "history";

/** Where this window is. Whoever navigates it, whether by a link or from outside the screens, does so here. */
export const orvelHistory = createHashHistory();

// The library's own looks through the whole document for a base address, at each link that is drawn.
orvelHistory.createHref = (location) => `#${createPath(location)}`;

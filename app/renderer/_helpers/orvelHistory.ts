import { createHashHistory, createPath } from "history";

// Otherwise, the window would begin at the root, which only leads here, and draw itself twice.
if (!location.hash) history.replaceState(null, "", "#/main");

/** The window's current route. All navigation goes through this object, from links as well as from other code. */
export const orvelHistory = createHashHistory();

// The library's `createHref` searches the whole document for a `base` element, once for each link that is rendered.
orvelHistory.createHref = (location) => `#${createPath(location)}`;

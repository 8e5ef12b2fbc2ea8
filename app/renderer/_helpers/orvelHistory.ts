import { createHashHistory } from "history";

/** Where this window is. Whoever navigates it, whether by a link or from outside the screens, does so here. */
export const orvelHistory = createHashHistory();

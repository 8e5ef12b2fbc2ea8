/** The id of the browser extension that checks accessibility. */
export const AXE_DEVTOOLS = "lhdoppojpmngadmnindnejefpokejbdd";

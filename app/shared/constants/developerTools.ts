/** The id of the extension that checks accessibility, for developers who add it to the browser of the windows. */
export const AXE_DEVTOOLS = "lhdoppojpmngadmnindnejefpokejbdd";

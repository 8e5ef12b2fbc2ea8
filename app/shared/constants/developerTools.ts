/** The accessibility checker among the browser's extensions. */
export const AXE_DEVTOOLS = "lhdoppojpmngadmnindnejefpokejbdd";

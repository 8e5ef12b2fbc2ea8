// The window for a dialog when no other window is open. The shell layer renders the dialog, so nothing else is needed.
import "../../shell/page/index.ts";

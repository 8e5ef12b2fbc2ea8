// The window that shows a dialog when no other is open: the shell layer draws all there is.
import "../../shell/page/index.ts";

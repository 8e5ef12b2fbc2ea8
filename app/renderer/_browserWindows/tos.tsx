/*
 * Draws `TosWindow` into the page's root element, after the shell and start-up modules have run.
 */
import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import { createRoot } from "react-dom/client";
import { TosWindow } from "../terms/TosWindow.tsx";

createRoot(document.getElementById("root")!).render(<TosWindow />);

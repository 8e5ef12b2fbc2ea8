/*
 * Draws `About` into the page's root element, after the shell and start-up modules have run.
 */
import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import { createRoot } from "react-dom/client";
import { About } from "../about/About.tsx";

createRoot(document.getElementById("root")!).render(<About />);

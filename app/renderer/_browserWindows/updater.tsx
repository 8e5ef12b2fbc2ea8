/*
 * Draws `Updater` into the page's root element with the latest release from the page context,
 * which is read once at the start.
 */
import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import { createRoot } from "react-dom/client";
import { pageContext } from "../_helpers/pageContext.ts";
import { Updater } from "../updater/Updater.tsx";

createRoot(document.getElementById("root")!).render(<Updater latestRelease={pageContext.latestRelease} />);

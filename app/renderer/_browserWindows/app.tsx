import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import "../_helpers/moduleResolution.ts";
import { createRoot } from "react-dom/client";
import { isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import { startAddons } from "../_addons/startAddons.ts";
import { App } from "../app/App.tsx";
import { Bootstrap } from "./Bootstrap.tsx";

if (isUiAutomationMode()) document.body.classList.add("__NoMotion");

await startAddons();
createRoot(document.getElementById("root")!).render(
  <Bootstrap>
    <App />
  </Bootstrap>,
);

import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import "../_helpers/moduleResolution.ts";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { isUiAutomationMode } from "../../shared/helpers/buildChannel.ts";
import { startAddons } from "../_addons/startAddons.ts";
import { App } from "../app/App.tsx";
import { Bootstrap } from "./Bootstrap.tsx";

if (isUiAutomationMode()) document.body.classList.add("__NoMotion");

const draw = () => {
  const root = createRoot(document.getElementById("root")!);
  // Otherwise, the browser would paint the empty frame once more before it gets to the content.
  flushSync(() =>
    root.render(
      <Bootstrap>
        <App />
      </Bootstrap>,
    ),
  );
};
// With `await`, this would wait forever: add-ons get stores that import from the built file that this is a part of.
startAddons().catch(reportError).then(draw).catch(reportError);

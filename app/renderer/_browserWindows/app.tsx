import "../../shell/page/index.ts";
import "../_helpers/startWindow.ts";
import { createRoot } from "react-dom/client";
import { App } from "../app/App.tsx";

createRoot(document.getElementById("root")!).render(<App />);

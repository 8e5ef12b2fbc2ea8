import { useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../shared/processContext.ts";
import { Mark } from "../_components/Mark.tsx";
import { pageContext } from "../_helpers/pageContext.ts";
import styles from "./App.module.css";

export function App() {
  useEffect(() => sendIPCEvent("main-window-ready"), []);

  return (
    <div className="frame">
      <nav className="frame-rail" aria-label="Main" />
      <main className="frame-sheet frame-sheet--centred">
        <Mark className={styles.mark} />
        <h1 className={styles.title}>{pageContext.productName}</h1>
        <p className={styles.version}>Version {processContext.orvelVersion}</p>
      </main>
    </div>
  );
}

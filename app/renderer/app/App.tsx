import { useEffect } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../shared/processContext.ts";
import { pageContext } from "../_helpers/pageContext.ts";
import { Orbit } from "./Orbit.tsx";
import styles from "./App.module.css";

export function App() {
  useEffect(() => sendIPCEvent("main-window-ready"), []);

  return (
    <div className="frame">
      <nav className="frame-rail" aria-label="Main" />
      <main className="frame-sheet frame-sheet--centred">
        <Orbit />
        <h1 className={styles.title}>{pageContext.productName}</h1>
        <p className={styles.version}>Version {processContext.orvelVersion}</p>
      </main>
    </div>
  );
}

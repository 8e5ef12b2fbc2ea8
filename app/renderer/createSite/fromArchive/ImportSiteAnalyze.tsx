import { useEffect, useEffectEvent } from "react";
import { useHistory, useLocation } from "react-router-dom";
import { defaultImportHelpDocLink } from "../../../shared/analytics/helpLinks.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import { type ArchiveError, isArchiveError } from "../../../shared/types/ImportAnalysis.ts";
import type { ImportManifest } from "../../../shared/types/ImportManifest.ts";
import { BigLoader } from "../../_components/feedback/BigLoader.tsx";
import { ipcAsync } from "../../_helpers/ipcAsync.ts";
import { useAnswer } from "../../_hooks/useAnswer.ts";
import styles from "./ImportSiteAnalyze.module.css";

/** Reads the archive that the user has chosen or dropped. If that fails, the user is told why and the sheet closes. */
export function ImportSiteAnalyze({ onRead }: { onRead: (manifest: ImportManifest) => void }) {
  const history = useHistory();
  const { search } = useLocation();
  // Look at each render, because dropping another archive meanwhile leads to the same route again.
  const archive = new URLSearchParams(search).get("file") ?? window.droppedFiles?.[0]?.path;
  const { value: result } = useAnswer(archive, () => readArchive(archive!));

  const finish = useEffectEvent((result: ImportManifest | ArchiveError) => {
    if (!isArchiveError(result)) {
      onRead(result);
      return;
    }
    const message = { message: `${result.error.message} See: `, link: defaultImportHelpDocLink };
    sendIPCEvent("showToast", { toastTrigger: "import", toastType: "error", message });
    history.replace("/main");
  });
  useEffect(() => {
    if (result) finish(result);
  }, [result]);

  useEffect(() => {
    if (archive === undefined) history.replace("/main");
  }, [archive, history]);

  useEffect(() => {
    return () => {
      window.droppedFiles = undefined;
    };
  }, []);

  return (
    <div className={styles.wait}>
      <BigLoader message="Analyzing Archive" />
    </div>
  );
}

async function readArchive(zip: string): Promise<ImportManifest | ArchiveError> {
  try {
    const importData = await ipcAsync("import:analyze", { archive: zip });
    if (isArchiveError(importData)) return importData;
    return await ipcAsync("importGetManifest", zip, importData);
  } catch {
    // The main process has logged the reason.
    return { error: { message: "There was an error analyzing the archive. Check the Orvel log for more details." } };
  }
}

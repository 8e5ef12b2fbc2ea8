import type { ReactNode } from "react";
import type { TrackedElement } from "../../shared/analytics/trackElements.ts";
import { confirm } from "./confirm.tsx";

interface DeletionQuestion {
  title: string;
  message?: ReactNode;
  buttonText: string;
  buttonTextTrackKey: TrackedElement;
}

/** Asks whether to delete one or several sites. If so, returns whether their files should go to the trash. */
export async function confirmDeletion(question: DeletionQuestion): Promise<boolean> {
  const trashFiles = await confirm({
    ...question,
    checkboxLabel: `Move site files to ${process.platform === "win32" ? "recycling bin" : "trash"}`,
    buttonIntent: "destructive",
  });
  return trashFiles === true;
}

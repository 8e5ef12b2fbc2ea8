import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import { prompt } from "../_modals/prompt.tsx";

/** Asks for a new name. Only resolves when the Blueprint has it. */
export async function renameBlueprintModal(name: string): Promise<void> {
  const newName = await prompt({
    title: `Rename ${name}`,
    message: "Would you like to rename your Blueprint?",
    placeholder: name,
    buttonText: "Rename Blueprint",
    buttonTextTrackKey: "BluePrintName",
    cancelButtonCallback: () => analyticsV2.trackEvent("v2_blueprint_rename_cancel", { name }),
  });
  await ipcAsync("blueprintsService:renameBlueprint", { newName, oldName: name });
}

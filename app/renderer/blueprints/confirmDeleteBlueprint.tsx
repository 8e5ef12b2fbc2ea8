import { Text } from "../_components/text/Text.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { confirm } from "../_modals/confirm.tsx";

/** Only resolves if the user wants the Blueprint to be deleted. */
export async function confirmDeleteBlueprint(name: string): Promise<void> {
  await confirm({
    title: `Delete\u00a0${name}`,
    message: (
      <>
        <p>Are you sure you want to delete this Blueprint?</p>
        <Text size="small" dimmed>
          Note: Deleting a Blueprint will not affect sites created from this Blueprint.
        </Text>
      </>
    ),
    showBottomHr: true,
    buttonLayout: "row",
    buttonText: "Yes, Delete Blueprint",
    buttonIntent: "destructive",
    buttonTextTrackKey: "BlueprintDeleteConfirm",
    cancelButtonText: "Cancel",
    cancelButtonCallback: () => analyticsV2.trackEvent("v2_blueprint_delete_cancel", { name }),
  });
}

import { TextButton } from "../_components/buttons/TextButton.tsx";
import { dismissToast, toast } from "../_components/feedback/toast.ts";

type DeleteSiteGroupToast =
  | { type: "success"; toastId: string; /** Brings the group back. */ callback: () => void }
  | { type: "error"; toastId: string; error: unknown };

/** Tells how the deletion of a group went. */
export function deleteSiteGroupToast(result: DeleteSiteGroupToast): void {
  const { type, toastId } = result;
  if (type === "error") {
    const content = `Uh-oh! Unable to delete site group: ${String(result.error)}`;
    toast({ type, toastId, pauseOnHover: true, content });
    return;
  }
  const undo = () => {
    dismissToast(toastId);
    result.callback();
  };
  const action = <TextButton onClick={undo}>Undo</TextButton>;
  toast({ type, toastId, pauseOnHover: true, content: "Group deleted!", action });
}

/*
 * Shows three uses of `TarnModal` behind buttons: a confirmation, a form, and a waiting modal that
 * gives way to a result. The contents are ordinary components with their own state, and they close
 * their modal through the shared `TarnModal` object, not through a prop. The examples change no
 * site.
 */
import { CircleAlert } from "lucide-react";
import { useState } from "react";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Button } from "../buttons/Button.tsx";
import { PrimaryButton } from "../buttons/PrimaryButton.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { toast } from "../feedback/toast.ts";
import { ProgressBar } from "../feedback/ProgressBar.tsx";
import { BasicInput } from "../inputs/BasicInput.tsx";
import { Checkbox } from "../inputs/Checkbox.tsx";
import { ModalButtons } from "./ModalButtons.tsx";
import { TarnModal } from "./TarnModal.tsx";

function DeleteSite() {
  const [toTrash, setToTrash] = useState(true);
  // Closes the modal and reports success, whatever the checkbox says: `toTrash` serves just to
  // show the checkbox's state.
  const remove = () => {
    TarnModal.onRequestClose();
    toast({ type: "success", content: "Site deleted!" });
  };
  return (
    <>
      <Checkbox checked={toTrash} onChange={setToTrash}>
        Move site files to trash
      </Checkbox>
      <ModalButtons>
        <PrimaryButton size="large" intent="destructive" onClick={remove}>
          Delete site
        </PrimaryButton>
      </ModalButtons>
    </>
  );
}

function ChangeDomain() {
  // Starts empty, which keeps "Change domain" disabled until something is typed. "Cancel" works
  // from the start.
  const [domain, setDomain] = useState("");
  return (
    <>
      <p>Please enter a new domain for Lantern Books.</p>
      <BasicInput
        size="large"
        label="Domain"
        placeholder="lantern-books.local"
        value={domain}
        onChange={(event) => setDomain(event.target.value)}
      />
      <ModalButtons>
        <PrimaryButton size="large" disabled={!domain} onClick={TarnModal.onRequestClose}>
          Change domain
        </PrimaryButton>
        <TextButton size="large" onClick={TarnModal.onRequestClose}>
          Cancel
        </TextButton>
      </ModalButtons>
    </>
  );
}

/** Shows a waiting modal, then replaces it with the result. */
function waitForPassword(): void {
  // Turns off the close icon, Escape and the overlay click, so the user can't dismiss the modal
  // while waiting. The overlay has to be turned off explicitly, because `ModalContainer` treats a
  // missing value as true.
  TarnModal.open({
    title: "Please wait...",
    hideCloseIcon: true,
    shouldCloseOnEsc: false,
    shouldCloseOnOverlayClick: false,
    content: <ProgressBar stripes />,
  });
  // Needs no `onRequestClose` first, since `open` closes the waiting modal itself. The result
  // leaves the closing options unset, so it gets the close icon and closes at a click on the
  // overlay.
  setTimeout(
    () => TarnModal.open({ title: "That took a moment", icon: { of: CircleAlert, type: "info" }, content: "Done." }),
    1500,
  );
}

export const examples: GalleryExample[] = [
  {
    name: "TarnModal",
    render: () => (
      <div style={{ display: "flex", gap: 8 }}>
        <Button
          onClick={() =>
            TarnModal.open({ title: "Are you sure you want to delete Lantern Books?", content: <DeleteSite /> })
          }
        >
          Delete
        </Button>
        <Button onClick={() => TarnModal.open({ title: "Change site domain", content: <ChangeDomain /> })}>
          Rename
        </Button>
        <Button onClick={waitForPassword}>Wait</Button>
      </div>
    ),
  },
];

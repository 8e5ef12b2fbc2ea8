import { useId, useState } from "react";
import type { StorageProvider } from "../../shared/constants/backup.ts";
import type { GalleryExample } from "../gallery/GalleryExample.ts";
import { Checkbox } from "../_components/inputs/Checkbox.tsx";
import { StorageConnect } from "./StorageConnect.tsx";
import { StorageProviderDropdown } from "./StorageProviderDropdown.tsx";

const accounts = [{ id: "1", email: "mara@northwind.example" }];

/** The check boxes stand for the preferences, where accounts come and go. */
function PickerExample() {
  const [selected, select] = useState<StorageProvider>();
  const [hasGoogleDrive, setHasGoogleDrive] = useState(true);
  const [hasDropbox, setHasDropbox] = useState(true);
  return (
    <div style={{ display: "grid", justifyItems: "start", gap: 12 }}>
      <Checkbox checked={hasGoogleDrive} onChange={setHasGoogleDrive}>
        Google Drive
      </Checkbox>
      <Checkbox checked={hasDropbox} onChange={setHasDropbox}>
        Dropbox
      </Checkbox>
      <StorageProviderDropdown
        dropdownId={useId()}
        selectedProvider={selected}
        onSelectProvider={select}
        googleAccounts={hasGoogleDrive ? accounts : []}
        dropboxAccounts={hasDropbox ? accounts : []}
      />
    </div>
  );
}

export const examples: GalleryExample[] = [
  {
    name: "StorageConnect",
    width: 520,
    render: () => <StorageConnect handleConnect={() => new Promise(() => {})} />,
  },
  { name: "StorageProviderDropdown", render: () => <PickerExample /> },
];

/*
 * Renders the bottom row of a file dialog and holds no state: the parent owns the chosen filter
 * and decides when the main button is enabled. A select appears only for two or more filters; a
 * single one is shown as plain text.
 */
import { PrimaryButton } from "../../../../renderer/_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../../../../renderer/_components/buttons/TextButton.tsx";
import { TarnSelect } from "../../../../renderer/_components/menus/TarnSelect.tsx";
import type { FileDialogOptions } from "../../../shell.ts";
import styles from "./files.module.css";

interface DialogBottomProps {
  filters: FileDialogOptions["filters"];
  /**
   * The index into filters, not an id. The select works with string keys, so index 1 goes in as
   * "1" and comes back through Number as 1.
   */
  filter: number;
  onFilter: (filter: number) => void;
  button: string;
  isReady: boolean;
  onChoose: () => void;
  onCancel: () => void;
}

/** The choice of file types, and the buttons. */
export function DialogBottom(props: DialogBottomProps) {
  // Missing filters become an empty list, which leaves the place of the select empty.
  const { filters = [], filter, onFilter, button, isReady, onChoose, onCancel } = props;
  return (
    <div className={styles.bottom}>
      <div className={styles.filter}>
        {filters.length > 1 ? (
          <TarnSelect
            aria-label="File type"
            size="large"
            options={Object.fromEntries(filters.map((each, index) => [index, each.name]))}
            value={String(filter)}
            onChange={(key) => onFilter(Number(key))}
          />
        ) : (
          filters[0]?.name
        )}
      </div>
      <TextButton size="large" onClick={onCancel}>
        Cancel
      </TextButton>
      <PrimaryButton size="large" disabled={!isReady} onClick={onChoose}>
        {button}
      </PrimaryButton>
    </div>
  );
}

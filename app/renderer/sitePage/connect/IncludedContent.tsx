import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { WarningIcon } from "../../_components/icons/icons.tsx";
import { Checkbox } from "../../_components/inputs/Checkbox.tsx";
import { RadioButton } from "../../_components/inputs/RadioButton.tsx";
import { capitalize } from "../../_helpers/capitalize.ts";
import styles from "./ConnectDrawer.module.css";
import type { TransferChoices } from "./useTransferForm.ts";

const fileChoices = [
  { value: "allFiles", label: "All files", isDezorOziz: false },
  { value: "selectFiles", label: "Select files", isDezorOziz: true },
];

/** In a small window, the end of the form is out of sight. */
const reveal = (alert: HTMLElement | null) => alert?.scrollIntoView({ block: "nearest" });

interface IncludedContentProps {
  direction: ConnectDirection;
  choices: TransferChoices;
  changeChoices: (changes: Partial<TransferChoices>) => void;
  /** What is missing for the transfer. */
  alerts: readonly string[];
}

/** Lets people choose between files and database. */
export function IncludedContent({ direction, choices, changeChoices, alerts }: IncludedContentProps) {
  const { includeFiles, includeDatabase } = choices;
  return (
    <section className={styles.include}>
      <h2>What should we include?</h2>
      <fieldset>
        <legend className={styles.unseen}>
          {capitalize(direction)} files and database, only files, or only database.
        </legend>
        <Checkbox
          checked={includeFiles}
          onChange={(isTicked) => changeChoices({ includeFiles: isTicked, showAlerts: false })}
        >
          Files
        </Checkbox>
        <fieldset>
          <legend className={styles.unseen}>Choose between {direction}ing all files or only select files.</legend>
          {fileChoices.map(({ value, label, isDezorOziz }) => (
            <RadioButton
              key={value}
              name="ConnectDrawerFilesRadioButtonGroup"
              value={value}
              disabled={!includeFiles}
              checked={includeFiles && choices.isDezorOziz === isDezorOziz}
              onChange={() => changeChoices({ isDezorOziz })}
            >
              {label}
            </RadioButton>
          ))}
        </fieldset>
        <Checkbox
          checked={includeDatabase}
          onChange={(isTicked) => changeChoices({ includeDatabase: isTicked, showAlerts: false })}
        >
          Database
        </Checkbox>
      </fieldset>
      {alerts.map((alert) => (
        <p key={alert} ref={reveal} className={styles.alert} role="alert">
          <WarningIcon /> {alert}
        </p>
      ))}
    </section>
  );
}

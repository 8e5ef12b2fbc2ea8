import { CAPI_INSTALL_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { BasicInput } from "../../../_components/inputs/BasicInput.tsx";
import styles from "../ConnectDrawer.module.css";
import { findInstallNameProblems } from "./findNameProblems.ts";
import { mapMessages } from "./mapMessages.tsx";
import type { InputErrorProps } from "./useInputError.ts";

const helpText = mapMessages({ unique: "Must be unique.", characterMax: "14 characters max." });

interface CreateOnVelEnvNameProps extends InputErrorProps {
  /** The names that are taken. */
  remoteInstalls: readonly string[];
  value: string;
  onChange: (name: string) => void;
  disabled: boolean;
}

export function CreateOnVelEnvName(props: CreateOnVelEnvNameProps) {
  const { remoteInstalls, inputError, handleInputError, onChange, ...input } = props;
  return (
    <BasicInput
      {...input}
      required
      size="large"
      label={
        <>
          Environment name
          <span className={styles.hint}>You won't be able to change this later</span>
        </>
      }
      placeholder="Enter environment name"
      helpText={helpText}
      invalidText={mapMessages(inputError.installNameInput)}
      onChange={({ target: { value } }) => {
        onChange(value);
        handleInputError({ installNameInput: findInstallNameProblems(value, remoteInstalls) });
      }}
      onBlur={({ target: { value } }) => {
        if (value) return;
        const blank = CAPI_INSTALL_ERRORS[400]!.blank!;
        handleInputError({ installNameInput: { ...inputError.installNameInput, blank } });
      }}
    />
  );
}

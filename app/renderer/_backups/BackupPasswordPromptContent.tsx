/*
 * Renders the form that asks for a backup's password and hands the answer to the modal around it.
 * The typed text and the flag for a missing password are local state, so they last only as long as
 * the form is mounted. A submit either passes the password on through `onSubmit` or turns on the
 * field's message, and cancelling goes straight to `onCancel`.
 */
import { useState } from "react";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { InputPasswordToggle } from "../_components/inputs/InputPasswordToggle.tsx";
import { DialogEnd } from "../_components/modals/DialogEnd.tsx";
import { Divider } from "../_components/text/Divider.tsx";
import { Text } from "../_components/text/Text.tsx";
import type { ModalContentProps } from "../_modals/invokeModal.tsx";
import styles from "../_modals/form.module.css";

interface BackupPasswordPromptContentProps extends ModalContentProps<{ password: string }> {
  ownerEmail: string;
  providerName: string;
}

export function BackupPasswordPromptContent(props: BackupPasswordPromptContentProps) {
  const { ownerEmail, providerName, onSubmit, onCancel } = props;
  const [password, setPassword] = useState("");
  const [isMissing, setIsMissing] = useState(false);

  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load the page again.
        event.preventDefault();
        // Trimming is only for the check. Three spaces count as missing, but " abc " is passed on
        // with its spaces, because they can be part of the password.
        if (password.trim()) onSubmit?.({ password });
        else setIsMissing(true);
      }}
    >
      <Text dimmed>
        A password is required to use the backup owned by <em>{ownerEmail}</em> on {providerName}
      </Text>
      <Divider />
      <InputPasswordToggle
        inputId="backups-enter-password"
        size="large"
        label="Password"
        placeholder="Type password here"
        value={password}
        onChange={(event) => {
          setPassword(event.target.value);
          // The message goes with the first change and returns only if another submit finds the
          // field blank.
          setIsMissing(false);
        }}
        invalidText={isMissing && "Please enter a password"}
      />
      <Divider />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton type="submit" size="large">
          Submit
        </PrimaryButton>
      </DialogEnd>
    </form>
  );
}

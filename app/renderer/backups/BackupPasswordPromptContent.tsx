import { useState } from "react";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { InputPasswordToggle } from "../_components/inputs/InputPasswordToggle.tsx";
import { ModalButtons } from "../_components/modals/ModalButtons.tsx";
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
        event.preventDefault();
        if (password) onSubmit?.({ password });
        else setIsMissing(true);
      }}
    >
      <p>
        A password is required to use the backup owned by <em>{ownerEmail}</em> on {providerName}
      </p>
      <InputPasswordToggle
        inputId="backups-enter-password"
        size="large"
        label="Password"
        placeholder="Type password here"
        value={password}
        onChange={(event) => {
          setPassword(event.target.value);
          setIsMissing(false);
        }}
        invalidText={isMissing && "Please enter a password"}
      />
      <ModalButtons>
        <PrimaryButton type="submit" size="large">
          Submit
        </PrimaryButton>
        <TextButton size="large" onClick={onCancel}>
          Cancel
        </TextButton>
      </ModalButtons>
    </form>
  );
}

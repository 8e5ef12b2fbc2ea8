/*
 * A form that sets, changes or removes the password of a site's backups and hands the result to
 * onSubmit. Without a custom password there are just the two fields; with one, radio buttons
 * switch between editing and removal. Problems are worked out on every render but shown only after
 * a failed submit, and typing hides them again. The text of both fields lives in this component,
 * so it outlasts the fields when removal is chosen.
 */
import { useRef, useState } from "react";
import { DialogSection } from "./DialogSection.tsx";
import { PrimaryButton } from "../../_components/buttons/PrimaryButton.tsx";
import { InputPasswordToggle } from "../../_components/inputs/InputPasswordToggle.tsx";
import { RadioButton } from "../../_components/inputs/RadioButton.tsx";
import { DialogEnd } from "../../_components/modals/DialogEnd.tsx";
import { Divider } from "../../_components/text/Divider.tsx";
import { Text } from "../../_components/text/Text.tsx";
import type { ModalContentProps } from "../../_modals/invokeModal.tsx";
import formStyles from "../../_modals/form.module.css";
import styles from "./backups.module.css";
import { Hint } from "./Hint.tsx";

interface CustomBackupPasswordContentProps extends ModalContentProps<string> {
  hasCustomPassword: boolean;
}

/** Submits the new password, or an empty text to go back to the default one. */
export function CustomBackupPasswordContent(props: CustomBackupPasswordContentProps) {
  const { hasCustomPassword, onSubmit, onCancel } = props;
  // Stays "edit" when there is no custom password, since the radio buttons that change it aren't
  // rendered then.
  const [mode, setMode] = useState("edit");
  const [password, setPassword] = useState("");
  const [confirmation, setConfirmation] = useState("");
  const [showsProblems, setShowsProblems] = useState(false);
  const passwordField = useRef<HTMLInputElement>(null);
  const confirmationField = useRef<HTMLInputElement>(null);

  const isRemoval = mode === "remove";
  // Trimming serves the check only. Three spaces are refused, but " ab " is accepted and submitted
  // with its spaces.
  const passwordProblem = password.trim() === "" && "Please enter a password";
  // The first problem that applies wins. With the password "abc", an empty confirmation asks for
  // one, and "abd" gives "Passwords do not match". With an empty password there is nothing to
  // compare, and only the message of the first field is left.
  const confirmationProblem =
    (confirmation === "" && "Please confirm your password") ||
    (password !== "" && password !== confirmation && "Passwords do not match");
  const submit = () => {
    // Removal comes before the checks, so text left in the hidden fields can't block it and isn't
    // submitted.
    if (isRemoval) onSubmit?.("");
    else if (passwordProblem || confirmationProblem) {
      setShowsProblems(true);
      // The focus goes to the first field with a problem, the password before its confirmation.
      // The messages appear at the same time through showsProblems.
      (passwordProblem ? passwordField : confirmationField).current?.focus();
    } else onSubmit?.(password);
  };
  // Takes a state setter and returns the change handler for its field. An edit in either field
  // hides the messages of both until the next submit.
  const change = (setText: (text: string) => void) => (event: { target: { value: string } }) => {
    setText(event.target.value);
    setShowsProblems(false);
  };
  const what = hasCustomPassword ? "new password" : "password";
  // Built once and placed in one of the two layouts below, so both share the fields, refs and
  // state. The wording depends on whether a password is being replaced: "Type new password here"
  // or "Type password here".
  const passwords = (
    <div className={styles.passwords} data-below={hasCustomPassword}>
      <InputPasswordToggle
        ref={passwordField}
        inputId="backups-custom-password"
        size="large"
        label={hasCustomPassword ? "New password" : "Password"}
        placeholder={`Type ${what} here`}
        value={password}
        onChange={change(setPassword)}
        invalidText={showsProblems && passwordProblem}
      />
      <InputPasswordToggle
        ref={confirmationField}
        inputId="backups-custom-password-confirm"
        size="large"
        label="Confirm password"
        placeholder={`Type ${what} again`}
        value={confirmation}
        onChange={change(setConfirmation)}
        invalidText={showsProblems && confirmationProblem}
      />
    </div>
  );
  // Both radio buttons get the same name and handler, which makes them one group that writes to a
  // single state.
  const choice = { name: "password-operation", onChange: setMode };

  return (
    <form
      className={formStyles.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load a page. The button is of
        // type "submit", so the Enter key in a field takes the same path through submit as a
        // click.
        event.preventDefault();
        submit();
      }}
    >
      {hasCustomPassword ? (
        <>
          <Text dimmed>
            Orvel will update your backup password for new and existing backups on this site. This can take a minute.
          </Text>
          <Divider />
          <RadioButton {...choice} value="edit" checked={!isRemoval}>
            Edit password
          </RadioButton>
          {!isRemoval && passwords}
          <RadioButton {...choice} value="remove" checked={isRemoval}>
            Remove backup password
          </RadioButton>
          <Hint isImportant>
            {isRemoval
              ? "The backup password will be removed and the site will revert to the default password. You will no longer be prompted to enter a password."
              : "You and any shared users will need to enter this new password on all connected devices."}
          </Hint>
        </>
      ) : (
        <>
          <FirstPasswordNotes />
          <Divider />
          {passwords}
        </>
      )}
      <Divider />
      <DialogEnd onCancel={onCancel}>
        <PrimaryButton type="submit" size="large" intent={isRemoval ? "destructive" : "default"}>
          {isRemoval ? "Remove password" : "Save changes"}
        </PrimaryButton>
      </DialogEnd>
    </form>
  );
}

function FirstPasswordNotes() {
  // Shown only before the first custom password is set. Someone who already has one gets the
  // shorter text and the hint of the other layout.
  return (
    <>
      <Text dimmed>
        Orvel encrypts all cloud backups automatically with a default password, but you can change this to a custom
        backup password for extra security.
      </Text>
      <DialogSection title="Before setting up password protection, please note:">
        <ul className={styles.points}>
          <li>
            There is no password recovery option. If you forget your backup password, you will not be able to open this
            site's backups.
          </li>
          <li>
            This password must be entered on all your devices that use this cloud storage account for backups of this
            site.
          </li>
          <li>Shared users will need the backup password to access new and existing backups of this site.</li>
          <li>This will affect new and previous backups for this site and account.</li>
        </ul>
      </DialogSection>
    </>
  );
}

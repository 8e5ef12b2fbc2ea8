import { useState, type ComponentProps } from "react";
import { Close } from "../_components/buttons/Close.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { BasicInput } from "../_components/inputs/BasicInput.tsx";
import styles from "./SaveInput.module.css";

interface SaveInputProps extends Pick<ComponentProps<typeof BasicInput>, "autofocus" | "highlightText"> {
  "aria-label": string;
  /** Gets the text without blanks around it. Until the promise has settled, nothing else can be saved. */
  onSave: (text: string) => Promise<void>;
  onClose: () => void;
  /** Called when the focus leaves the field and its buttons. */
  onBlur?: () => void;
  /** Also the first text. */
  placeholder?: string;
  allowEmpty?: boolean;
}

/** A field for a name, with buttons to save it and to leave it as it is. */
export function SaveInput(props: SaveInputProps) {
  const { onSave, onClose, onBlur, placeholder = "", allowEmpty = false, ...input } = props;
  const [text, setText] = useState(placeholder);
  const [isSaving, setIsSaving] = useState(false);
  const isValid = allowEmpty || text.trim() !== "";
  const save = () => {
    if (!isValid || isSaving) return;
    setIsSaving(true);
    onSave(text.trim())
      .catch(reportError)
      .finally(() => setIsSaving(false));
  };
  return (
    <div
      className={styles.save}
      onClick={(event) => event.stopPropagation()}
      onBlur={({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget)) onBlur?.();
      }}
      onKeyDown={(event) => {
        // The list has keys of its own.
        event.stopPropagation();
        if (event.key === "Escape") onClose();
      }}
    >
      <BasicInput
        {...input}
        value={text}
        placeholder={placeholder}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={({ key }) => {
          if (key === "Enter") save();
        }}
        end={
          <TextButton disabled={!isValid} onClick={save}>
            Save
          </TextButton>
        }
      />
      <Close aria-label="Cancel site group creation" onClick={onClose} />
    </div>
  );
}

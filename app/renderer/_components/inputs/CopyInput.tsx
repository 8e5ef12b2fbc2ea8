import { CopyButton } from "../buttons/CopyButton.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

interface CopyInputProps extends Omit<BasicInputProps, "value" | "end" | "helpText" | "invalidText"> {
  value: string;
  /** The rules for the value, one per line. */
  hintList?: readonly string[];
}

/** A field with a copy button, which works even if the field is disabled. */
export function CopyInput({ value, hintList, invalid = false, ...input }: CopyInputProps) {
  const hints = hintList && (
    <ul>
      {hintList.map((hint) => (
        <li key={hint}>{hint}</li>
      ))}
    </ul>
  );
  return (
    <BasicInput
      {...input}
      value={value}
      invalid={invalid}
      invalidText={hints}
      helpText={hints}
      end={<CopyButton iconOnly text={value} />}
    />
  );
}

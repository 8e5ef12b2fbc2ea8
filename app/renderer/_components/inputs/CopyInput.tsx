import { CopyButton } from "../buttons/CopyButton.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

interface CopyInputProps extends Omit<BasicInputProps, "value" | "end" | "helpText" | "invalidText"> {
  value: string;
  /** What the value has to be like, one line each. */
  hintList?: readonly string[];
}

/** Its value can be copied also while it can't be changed. */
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

import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../buttons/IconButton.tsx";
import { Icon } from "../Icon.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

interface InputPasswordToggleProps extends Omit<BasicInputProps, "id" | "type" | "end"> {
  /** The field's id, for a label that is elsewhere. */
  inputId?: string;
}

/** A password field with a button to show what was typed. */
export function InputPasswordToggle({ inputId, ...input }: InputPasswordToggleProps) {
  const [isShown, setIsShown] = useState(false);
  return (
    <BasicInput
      {...input}
      id={inputId}
      type={isShown ? "text" : "password"}
      end={
        <IconButton
          icon={<Icon of={isShown ? EyeOff : Eye} />}
          aria-label={isShown ? "Hide password" : "Show password"}
          disabled={input.disabled}
          onClick={() => setIsShown(!isShown)}
        />
      }
    />
  );
}

import { Eye, EyeOff } from "lucide-react";
import { useState } from "react";
import { IconButton } from "../buttons/IconButton.tsx";
import { Icon } from "../Icon.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

interface InputPasswordToggleProps extends Omit<BasicInputProps, "id" | "type" | "end"> {
  /** For a label that stands elsewhere. */
  inputId?: string;
}

/** A password that the user can show while typing. */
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

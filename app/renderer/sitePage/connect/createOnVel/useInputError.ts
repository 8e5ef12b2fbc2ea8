import { useState } from "react";
import type { NameProblems } from "./findNameProblems.ts";

/** What is wrong in the fields for a new site on Veltrane. */
export interface InputError {
  siteNameInput?: NameProblems;
  installNameInput?: NameProblems;
}

export interface InputErrorProps {
  inputError: InputError;
  /** Replaces what is known of the given fields. What is known of the other one stays. */
  handleInputError: (changes: InputError) => void;
}

export function useInputError(): InputErrorProps & { setInputError: (inputError: InputError) => void } {
  const [inputError, setInputError] = useState<InputError>({});
  const handleInputError = (changes: InputError) => setInputError((known) => ({ ...known, ...changes }));
  return { inputError, setInputError, handleInputError };
}

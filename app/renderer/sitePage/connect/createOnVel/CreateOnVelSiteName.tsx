import { CAPI_SITE_ERRORS } from "../../../../shared/constants/hostingErrors.ts";
import { BasicInput } from "../../../_components/inputs/BasicInput.tsx";
import { findSiteNameProblems } from "./findNameProblems.ts";
import { mapMessages } from "./mapMessages.tsx";
import type { InputErrorProps } from "./useInputError.ts";

const helpText = mapMessages({ unique: "Must be unique.", characterMax: "40 characters max." });

interface CreateOnVelSiteNameProps extends InputErrorProps {
  /** The names that are taken. */
  remoteSites: readonly string[];
  value: string;
  onChange: (name: string) => void;
  disabled: boolean;
}

export function CreateOnVelSiteName(props: CreateOnVelSiteNameProps) {
  const { remoteSites, inputError, handleInputError, onChange, ...input } = props;
  return (
    <BasicInput
      {...input}
      required
      size="large"
      label="New site name"
      placeholder="Enter site name"
      helpText={helpText}
      invalidText={mapMessages(inputError.siteNameInput)}
      onChange={({ target: { value } }) => {
        onChange(value);
        handleInputError({ siteNameInput: findSiteNameProblems(value, remoteSites) });
      }}
      onBlur={({ target: { value } }) => {
        if (value) return;
        handleInputError({ siteNameInput: { ...inputError.siteNameInput, blank: CAPI_SITE_ERRORS[400]!.blank! } });
      }}
    />
  );
}

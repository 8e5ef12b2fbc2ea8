/*
 * Presets `BasicInput` for searching. The caller's props are spread last, so they replace these
 * presets.
 */
import { Search } from "lucide-react";
import { Icon } from "../Icon.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

export function InputSearch(input: BasicInputProps) {
  return <BasicInput type="search" placeholder="Start typing..." end={<Icon of={Search} />} {...input} />;
}

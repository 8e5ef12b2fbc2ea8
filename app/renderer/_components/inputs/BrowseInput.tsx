import { Folder } from "lucide-react";
import type { FileDialogOptions } from "../../../shell/shell.ts";
import { IconButton } from "../buttons/IconButton.tsx";
import { Icon } from "../Icon.tsx";
import { BasicInput, type BasicInputProps } from "./BasicInput.tsx";

interface BrowseInputProps extends Omit<BasicInputProps, "value" | "onChange" | "end"> {
  value: string;
  onChange: (path: string) => void;
  /** Options for the folder dialog. By default, it opens at the current value. */
  dialogOptions?: FileDialogOptions;
}

const folders: FileDialogOptions = { properties: ["openDirectory", "createDirectory"] };

/** A field for a path, which the user can type or pick in a dialog. */
export function BrowseInput({ value, onChange, dialogOptions, ...input }: BrowseInputProps) {
  const browse = async () => {
    const { filePaths } = await window.desktopShell.showOpenDialog({
      ...folders,
      defaultPath: value,
      ...dialogOptions,
    });
    if (filePaths[0]) onChange(filePaths[0]);
  };

  return (
    <BasicInput
      {...input}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      end={
        <IconButton
          icon={<Icon of={Folder} />}
          aria-label="Browse"
          disabled={input.disabled}
          onClick={() => browse().catch(reportError)}
        />
      }
    />
  );
}

import { useEffect, useEffectEvent, useState } from "react";
import { ComboBox, type ComboBoxProps } from "./ComboBox.tsx";

export interface TarnSelectOption {
  label: string;
  /** Identifies the option, instead of its key. */
  value?: string;
  /** Marks an option that has to be downloaded first. */
  download?: boolean;
  disabled?: boolean;
}

type Options = Readonly<Record<string, string | TarnSelectOption>>;

interface TarnSelectProps extends Omit<ComboBoxProps, "options" | "isLoading"> {
  /** By key, in display order. */
  options?: Options;
  /** Loads the options when the select first appears. */
  optionsLoader?: () => Promise<Options>;
}

export function TarnSelect({ options, optionsLoader, ...select }: TarnSelectProps) {
  const [loaded, setLoaded] = useState<Options | null>(null);
  const load = useEffectEvent(() => optionsLoader?.());
  useEffect(() => {
    load()?.then(setLoaded, (error: unknown) => {
      reportError(error);
      setLoaded({});
    });
  }, []);

  const shown = options ?? loaded ?? {};
  return (
    <ComboBox
      {...select}
      isLoading={optionsLoader !== undefined && loaded === null}
      options={Object.fromEntries(
        Object.entries(shown).map(([key, option]) =>
          typeof option === "string" ? [key, { label: option }] : [option.value ?? key, option],
        ),
      )}
    />
  );
}

import type { ComponentType } from "react";
import { useAnswer } from "../_hooks/useAnswer.ts";

/** Makes a pane that appears with what is stored at that moment, as `stored`. */
export function withStoredSettings<Settings extends object>(
  read: () => Promise<Settings>,
  Pane: ComponentType<{ stored: Settings }>,
) {
  return function StoredSettings() {
    const { value: stored, error } = useAnswer("stored", read);
    // The page says that it can't be shown, and lets the user try again.
    if (error !== undefined) throw error;
    return stored && <Pane stored={stored} />;
  };
}

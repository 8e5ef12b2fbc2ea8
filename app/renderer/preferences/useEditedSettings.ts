import { compareStructural } from "mobx";
import { useState } from "react";

/**
 * What a pane edits. `saved` is what is stored, and `edited` what the user has made of it. Nothing is written until the
 * pane does so; then it calls `keep` with what is stored now.
 */
export function useEditedSettings<Settings extends object>(stored: Settings) {
  const [saved, setSaved] = useState(stored);
  const [edited, setEdited] = useState(saved);
  return {
    saved,
    edited,
    isChanged: !compareStructural(saved, edited),
    edit: (changes: Partial<Settings>) => setEdited((before) => ({ ...before, ...changes })),
    keep: (stored: Settings = edited) => setSaved(stored),
  };
}

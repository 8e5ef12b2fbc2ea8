import { useEffect, useRef, useState } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { Close } from "../_components/buttons/Close.tsx";
import { InputSearch } from "../_components/inputs/InputSearch.tsx";

interface ConnectSitesSearchInputProps {
  onChange: (term: string) => void;
}

/** With each letter, the list would change while people are still typing. */
const PAUSE_MS = 500;

export function ConnectSitesSearchInput({ onChange }: ConnectSitesSearchInputProps) {
  const [text, setText] = useState("");
  const input = useRef<HTMLInputElement>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const change = (term: string) => {
    setText(term);
    clearTimeout(timer.current);
    timer.current = setTimeout(() => onChange(term), PAUSE_MS);
  };
  const clear = () => {
    setText("");
    clearTimeout(timer.current);
    onChange("");
    input.current?.focus();
  };

  return (
    <InputSearch
      {...getElTrackAttrs("ConnectSitesSearch")}
      ref={input}
      aria-label="Connect"
      placeholder="Search for a site..."
      value={text}
      onChange={(event) => change(event.target.value)}
      {...(text && {
        end: <Close {...getElTrackAttrs("ConnectSitesSearchClear")} aria-label="Clear search terms" onClick={clear} />,
      })}
    />
  );
}

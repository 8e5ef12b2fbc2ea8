import { CircleAlert, CircleCheck } from "lucide-react";
import { useEffect, useRef, useState, useSyncExternalStore } from "react";
import { Icon } from "../Icon.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./Toast.module.css";
import { toasts, type ToastOptions } from "./toast.ts";

interface ToastProps {
  id: string;
  isOpen: boolean;
  options: ToastOptions;
}

const SHOWN_MS = 5000;

function followWindowFocus(onChange: () => void): () => void {
  const listening = new AbortController();
  for (const event of ["focus", "blur"]) window.addEventListener(event, onChange, { signal: listening.signal });
  return () => listening.abort();
}

export function Toast({ id, isOpen, options }: ToastProps) {
  const { type, content, action, pauseOnHover = false } = options;
  const element = useRef<HTMLDivElement>(null);
  const [isUnderPointer, setIsUnderPointer] = useState(false);
  const [hasFocus, setHasFocus] = useState(false);
  const isPresent = usePresence(isOpen, element);
  // An error may come while the user is elsewhere, for example to sign in in the browser. It waits until they are back.
  const isMissed = !useSyncExternalStore(followWindowFocus, () => document.hasFocus()) && type === "error";
  // A toast must not close while someone is using it with the keyboard.
  const isHeld = isMissed || hasFocus || (isUnderPointer && pauseOnHover);

  // New options for the same id restart the timer.
  useEffect(() => {
    if (!isOpen || isHeld) return;
    const timer = setTimeout(() => toasts.close(id), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [id, isOpen, isHeld, options]);

  useEffect(() => {
    if (!isPresent) toasts.remove(id);
  }, [id, isPresent]);

  return (
    <div
      ref={element}
      role="status"
      className={`theme--dark ${styles.toast}`}
      data-type={type}
      data-leaving={!isOpen}
      onPointerEnter={() => setIsUnderPointer(true)}
      onPointerLeave={() => setIsUnderPointer(false)}
      onFocus={(event) => setHasFocus(event.target.matches(":focus-visible"))}
      onBlur={() => setHasFocus(false)}
    >
      <Icon of={type === "success" ? CircleCheck : CircleAlert} />
      <span className={styles.content}>{content}</span>
      {action}
    </div>
  );
}

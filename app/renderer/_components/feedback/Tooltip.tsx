import { useEffect, useId, useLayoutEffect, useRef, useState, type FocusEvent, type ReactNode } from "react";
import { InvertedTheme } from "../text/InvertedTheme.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./Tooltip.module.css";
import { usePlacedPopover, type Place } from "./usePlacedPopover.ts";

interface TooltipProps extends Partial<Place> {
  /** May contain links and buttons. The user can reach them with the pointer and with the keyboard. */
  content: ReactNode;
  /** In milliseconds. */
  showDelay?: number;
  hideTooltip?: boolean;
  /** Keeps the tooltip open, wherever the pointer is. */
  alwaysShown?: boolean;
  /** Shows the tooltip in the opposite theme of the page. */
  inverted?: boolean;
  /** A single element. Optional, because `Container` adds it later. */
  children?: ReactNode;
}

/** Time for the pointer to get from the element to its tooltip. */
const LEAVE_MS = 120;

const REACHABLE = "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex]";

/** A short text about an element, shown on hover and on keyboard focus. Works for disabled controls too. */
export function Tooltip(props: TooltipProps) {
  const { content, position = "top", offset = [0, 8], showDelay = 300, hideTooltip, children } = props;
  const { alwaysShown, inverted } = props;
  const around = useRef<HTMLSpanElement>(null);
  const bubble = useRef<HTMLSpanElement>(null);
  const waiting = useRef<ReturnType<typeof setTimeout>>(undefined);
  const bubbleId = useId();
  const [isUnderPointer, setIsUnderPointer] = useState(false);
  const [hasFocus, setHasFocus] = useState(false);
  const [needsStop, setNeedsStop] = useState(false);
  const isWanted = isUnderPointer || hasFocus;
  const isOpen = !hideTooltip && (alwaysShown || isWanted);
  const isPresent = usePresence(isOpen, bubble);
  usePlacedPopover(isOpen, bubble, around, { position, offset });

  const point = (isThere: boolean, delayMs: number) => {
    clearTimeout(waiting.current);
    waiting.current = setTimeout(() => setIsUnderPointer(isThere), delayMs);
  };
  const dismiss = () => {
    clearTimeout(waiting.current);
    setIsUnderPointer(false);
    setHasFocus(false);
  };
  useEffect(() => () => clearTimeout(waiting.current), []);

  useEffect(() => {
    if (!isWanted) return;
    const handleKey = (event: KeyboardEvent) => event.key === "Escape" && dismiss();
    window.addEventListener("keydown", handleKey, true);
    return () => window.removeEventListener("keydown", handleKey, true);
  }, [isWanted]);

  // The keyboard can't focus icons and disabled controls, so they get an extra element that it can focus.
  useLayoutEffect(() => {
    const element = around.current?.firstElementChild;
    const has = (selector: string) => element?.matches(selector) || element?.querySelector(selector);
    setNeedsStop(!has(REACHABLE) && Boolean(has("svg, :disabled, [aria-disabled=true]")));
  }, [children]);
  useLayoutEffect(() => {
    const element = around.current?.firstElementChild;
    if (!isOpen || !element || element.hasAttribute("aria-describedby")) return;
    element.setAttribute("aria-describedby", bubbleId);
    return () => element.removeAttribute("aria-describedby");
  }, [isOpen, bubbleId]);

  const isInside = (target: EventTarget | null) => target instanceof Node && bubble.current?.contains(target);
  return (
    <span
      ref={around}
      className={styles.around}
      onPointerEnter={() => point(true, showDelay)}
      onPointerLeave={() => point(false, LEAVE_MS)}
      onPointerDown={(event) => {
        if (!isInside(event.target)) dismiss();
      }}
      onFocus={(event) => {
        if (event.target.matches(":focus-visible")) setHasFocus(true);
      }}
      onBlur={(event: FocusEvent) => {
        if (!event.currentTarget.contains(event.relatedTarget)) setHasFocus(false);
      }}
    >
      {children}
      {needsStop && !hideTooltip && (
        <span
          className={styles.stop}
          tabIndex={0}
          role="img"
          aria-label="More information"
          aria-describedby={isOpen ? bubbleId : undefined}
        />
      )}
      {isPresent && (
        <span
          ref={bubble}
          id={bubbleId}
          popover="manual"
          role={alwaysShown ? "note" : "tooltip"}
          className={inverted ? styles.bubble : `theme--dark ${styles.bubble}`}
        >
          {inverted ? <InvertedTheme>{content}</InvertedTheme> : content}
        </span>
      )}
    </span>
  );
}

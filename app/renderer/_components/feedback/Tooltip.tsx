import { useEffect, useId, useLayoutEffect, useRef, useState, type FocusEvent, type ReactNode } from "react";
import { InvertedTheme } from "../text/InvertedTheme.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./Tooltip.module.css";
import { usePlacedPopover, type Place } from "./usePlacedPopover.ts";

interface TooltipProps extends Partial<Place> {
  /** May hold links and buttons, which can be reached. */
  content: ReactNode;
  /** In milliseconds. */
  showDelay?: number;
  hideTooltip?: boolean;
  /** Whether the pointer is there or not. */
  alwaysShown?: boolean;
  /** In the theme that the page does not have. */
  inverted?: boolean;
  /** One element. A `Container` puts it in later. */
  children?: ReactNode;
}

/** Time for the way from the element to its tooltip. */
const LEAVE_MS = 120;

const REACHABLE = "a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, [tabindex]";

/** A few words about an element, shown while the pointer or the keyboard is there. Disabled controls have theirs too. */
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

  // The keyboard can't reach icons and disabled controls, so these get a stop of their own.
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

/*
 * Draws a form field whose button usually keeps the focus while the option list is open; the
 * current option is only marked, by its key. Every way to open the list goes through open, which
 * measures the field and resets the mark, and choosing or cancelling goes through choose, which
 * closes the list and reports a new key. The caller owns the value, while this component keeps the
 * open state, the anchor, the mark and the recently typed text. The button and the list share one
 * key handler, because links in the list can take the focus.
 */
import { ChevronsUpDown } from "lucide-react";
import { useId, useRef, useState, type KeyboardEvent } from "react";
import { flushSync } from "react-dom";
import { Icon } from "../Icon.tsx";
import { SpinnerIcon } from "../icons/SpinnerIcon.tsx";
import { FormRow, type FormRowProps } from "../inputs/FormRow.tsx";
import styles from "./ComboBox.module.css";
import { OptionList, type ComboBoxGroup, type ComboBoxOption } from "./OptionList.tsx";
import { anchorAt, type Rectangle } from "./placeMenu.ts";

export interface ComboBoxProps extends FormRowProps {
  /** By key, in display order. */
  options: Readonly<Record<string, ComboBoxOption>>;
  /** By key. Groups come after the options that have no group. */
  optionGroups?: Readonly<Record<string, ComboBoxGroup>>;
  /** The key of the selected option. For any other value, the placeholder is shown. */
  value: string | null | undefined;
  /**
   * Called only if the picked key differs from the current value.
   */
  onChange: (key: string) => void;
  placeholder?: string;
  /** Shown in the list if there are no options. */
  emptyText?: string;
  /**
   * Disables the field as well, and shows a spinner and the loading text in place of the chosen
   * label.
   */
  isLoading?: boolean;
  loadingText?: string;
  /** Shows the option's icon in the closed field too. */
  showChosenIcon?: boolean;
  striped?: boolean;
  disabled?: boolean;
  /** Takes the focus when it appears. */
  autofocus?: boolean;
  size?: "default" | "large" | undefined;
  /** Without a border, for the rows of a table list. */
  quiet?: boolean;
  "aria-label"?: string;
  "aria-labelledby"?: string;
}

/** After a pause this long, typing starts a new search. */
const TYPING_MS = 700;

/** Lets the user pick one option from a list that opens below the field. */
export function ComboBox(props: ComboBoxProps) {
  const { options, optionGroups = {}, value, onChange, placeholder, emptyText = "No options" } = props;
  const { isLoading = false, loadingText = "Loading...", disabled = false } = props;
  const [isOpen, setIsOpen] = useState(false);
  const [anchor, setAnchor] = useState<Rectangle>({ left: 0, top: 0, right: 0, bottom: 0 });
  // The key of the row that the keyboard or pointer is on. It changes nothing for the caller until
  // it is passed to choose.
  const [marked, setMarked] = useState<string | null>(null);
  const field = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  // A ref, because the typed text is never drawn and needs no render.
  const typed = useRef({ text: "", at: 0 });
  const listId = useId();

  const isDisabled = disabled || isLoading;
  // Closes the list if the field becomes disabled while it is open. Setting state during a render
  // is allowed here because the condition is false in the next one.
  if (isOpen && isDisabled) setIsOpen(false);

  // An option that names an unknown group is treated as having none; otherwise it would match no
  // group below and vanish from the list.
  const groupOf = ({ optionGroup = "" }: ComboBoxOption) =>
    Object.hasOwn(optionGroups, optionGroup) ? optionGroup : "";
  // The ids are numbered after grouping, so they follow the order on screen. Disabled options stay
  // in these rows, and the keyboard moves through the enabled ones alone.
  const rows = ["", ...Object.keys(optionGroups)]
    .flatMap((group) => Object.entries(options).filter(([, option]) => groupOf(option) === group))
    .map(([key, option], index) => ({ ...option, key, id: `${listId}-${index}` }));
  const enabled = rows.filter((row) => !row.disabled);
  const chosen = rows.find((row) => row.key === value);

  const open = () => {
    setAnchor(anchorAt(field.current!));
    // A disabled option is never marked at the start, even if it is the chosen one, since Enter
    // would then pick it.
    setMarked(chosen && !chosen.disabled ? chosen.key : null);
    setIsOpen(true);
  };

  // Null closes the list without a choice, as for Escape or a second click on the field.
  const choose = (key: string | null) => {
    setIsOpen(false);
    if (key !== null && key !== value) onChange(key);
  };

  const mark = (row: (typeof rows)[number] | undefined) => {
    // Makes the ends of the list simple: ArrowDown on the last row asks for a row that does not
    // exist, and the mark stays. With nothing marked, the index is -1, so ArrowDown gets row 0.
    if (!row) return;
    setMarked(row.key);
    document.getElementById(row.id)?.scrollIntoView({ block: "nearest" });
  };

  const isTyping = () => performance.now() - typed.current.at < TYPING_MS;

  const markTyped = (letter: string) => {
    const text = (isTyping() ? typed.current.text : "") + letter.toLowerCase();
    typed.current = { text, at: performance.now() };
    // A first letter searches after the marked row, so that it moves on; further letters start at
    // the marked row, so that it stays while it still matches. With Berlin, Bern and Bonn and the
    // mark on Berlin, "b" goes to Bern and "be" stays there. "Berl" finds nothing from Bern on and
    // wraps round to Berlin.
    const from = enabled.findIndex((row) => row.key === marked) + (text.length === 1 ? 1 : 0);
    const next = [...enabled.slice(Math.max(from, 0)), ...enabled];
    mark(next.find((row) => row.label.toLowerCase().startsWith(text)));
  };

  /** Tab goes from the field through the links in the list. After the last one, the list closes. */
  const leave = (event: KeyboardEvent) => {
    const stops: Element[] = [field.current!, ...list.current!.querySelectorAll("a[href], button")];
    const next = stops[stops.indexOf(document.activeElement!) + (event.shiftKey ? -1 : 1)];
    // The list must be closed before the browser carries out the Tab key, which is not prevented
    // in this case. Hence flushSync instead of a later render.
    if (!(next instanceof HTMLElement)) return flushSync(() => setIsOpen(false));
    event.preventDefault();
    next.focus();
  };

  const handleKey = (event: KeyboardEvent) => {
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    // While the list is open, its keys must not reach the dialog around it.
    if (isOpen) event.stopPropagation();
    const { key } = event;
    // Links in the list handle their own keys, such as Enter. Only Tab and Escape are taken from
    // them.
    const isInList = event.target !== field.current;
    const at = enabled.findIndex((row) => row.key === marked);

    if (isOpen && key === "Tab") return leave(event);
    if (isOpen && key === "Escape") choose(null);
    else if (isInList) return;
    else if (key.length === 1 && (key !== " " || isTyping())) {
      // Opening comes first because it sets the mark too; a match found by markTyped then
      // overrides it.
      if (!isOpen) open();
      markTyped(key);
    } else if (!isOpen) {
      // Enter and Space return here unprevented, so the browser turns them into a click on the
      // button, which opens the list.
      if (key !== "ArrowDown" && key !== "ArrowUp") return;
      open();
    } else if (key === "ArrowDown") mark(enabled[at + 1]);
    else if (key === "ArrowUp") mark(enabled[at - 1]);
    else if (key === "Home") mark(enabled[0]);
    else if (key === "End") mark(enabled.at(-1));
    else if (key === "Enter" || key === " ") choose(marked);
    else return;
    // Also keeps Enter from clicking the button after a choice, which would open the list again.
    event.preventDefault();
  };

  return (
    <FormRow {...props}>
      {(control) => (
        <>
          <button
            {...control}
            ref={field}
            type="button"
            role="combobox"
            className={styles.field}
            data-size={props.size}
            data-quiet={props.quiet}
            disabled={isDisabled}
            autoFocus={props.autofocus}
            aria-label={props["aria-label"]}
            aria-labelledby={props["aria-labelledby"]}
            aria-haspopup="listbox"
            aria-expanded={isOpen}
            aria-controls={isOpen ? listId : undefined}
            aria-activedescendant={isOpen ? rows.find((row) => row.key === marked)?.id : undefined}
            onClick={() => (isOpen ? choose(null) : open())}
            onKeyDown={handleKey}
          >
            {isLoading && <SpinnerIcon />}
            {!isLoading && props.showChosenIcon && chosen?.icon}
            <span className={styles.value} data-placeholder={!isLoading && !chosen}>
              {isLoading ? loadingText : (chosen?.label ?? placeholder)}
            </span>
            <Icon of={ChevronsUpDown} />
          </button>
          <OptionList
            ref={list}
            id={listId}
            rows={rows}
            groups={optionGroups}
            emptyText={emptyText}
            chosen={value}
            marked={marked}
            isOpen={isOpen}
            anchor={anchor}
            striped={props.striped}
            onMark={setMarked}
            onChoose={choose}
            onKeyDown={handleKey}
          />
        </>
      )}
    </FormRow>
  );
}

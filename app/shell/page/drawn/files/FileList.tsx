/*
 * Shows the entries of a folder as a listbox that draws only the rows near the visible part. The
 * selection belongs to the parent: clicks, keys and typed letters all end in onSelect with a new
 * Selection, and the row is redrawn when it comes back as a prop. Only the scroll position and the
 * letters typed last are kept here. Row positions are computed from a fixed row height, so drawing
 * and scrolling depend on that constant.
 */
import { File, Folder } from "lucide-react";
import { useId, useLayoutEffect, useRef, useState, type KeyboardEvent, type MouseEvent, type RefObject } from "react";
import { Icon } from "../../../../renderer/_components/Icon.tsx";
import type { FolderListing } from "../../../protocol.ts";
import styles from "./FileList.module.css";
import { formatDate, formatSize } from "./formatFile.ts";

export type Entry = FolderListing["entries"][number];

export interface Selection {
  /**
   * Paths rather than indexes. It can hold a folder that canChoose rejects, because such a folder
   * can still be marked on its own.
   */
  paths: ReadonlySet<string>;
  /** The index of the row that has the keyboard focus. */
  current: number;
  /** The index where a range with Shift begins. */
  anchor: number;
}

interface FileListProps {
  ref: RefObject<HTMLDivElement | null>;
  entries: readonly Entry[];
  selection: Selection;
  onSelect: (selection: Selection) => void;
  /** Whether the entry can be the answer. Folders that can't can still be opened. */
  canChoose: (entry: Entry) => boolean;
  isMulti: boolean;
  /** Called on a double click or Enter. */
  onOpen: (entry: Entry) => void;
  onUp: () => void;
}

/**
 * In pixels. The height of the list, the place of each row, the page size and the scrolling are
 * computed from it, so the stylesheet has to agree with it.
 */
const ROW_HEIGHT = 30;
/**
 * Drawn above and below the visible rows, so that a short scroll doesn't show a gap before the
 * next render.
 */
const SPARE_ROWS = 10;
const TYPING_PAUSE_MS = 800;

export function FileList(props: FileListProps) {
  const { ref, entries, selection, onSelect, canChoose, isMulti, onOpen, onUp } = props;
  const { current, anchor, paths } = selection;
  const id = useId();
  // The first render assumes 600 pixels and draws at most 30 rows, 20 visible and 10 spare. The
  // layout effect then measures the real height before the browser paints.
  const [view, setView] = useState({ top: 0, height: 600 });
  // A ref, because typed letters change nothing on screen by themselves and need no render.
  const typed = useRef({ text: "", atMs: 0 });
  const canMark = (entry: Entry) => entry.isFolder || canChoose(entry);

  useLayoutEffect(() => {
    const list = ref.current;
    if (list) setView({ top: list.scrollTop, height: list.clientHeight });
  }, [ref, entries]);

  // Scrolls just far enough to show the current row. It depends on current and not on the scroll
  // position, so it doesn't pull the list back while the user scrolls away.
  useLayoutEffect(() => {
    const list = ref.current;
    if (!list || current < 0) return;
    const top = current * ROW_HEIGHT;
    // The smallest scroll position that shows the whole row and 16 pixels below it. Row 20 in a
    // list 300 pixels high gives 600 + 30 + 16 - 300 = 346.
    const hidden = top + ROW_HEIGHT + 16 - list.clientHeight;
    if (list.scrollTop > top) list.scrollTop = top;
    else if (list.scrollTop < hidden) list.scrollTop = hidden;
  }, [ref, current]);

  const choose = (index: number, { range, more }: { range: boolean; more: boolean }) => {
    const entry = entries[index];
    // Also covers an index of -1, which find returns when no row can be marked.
    if (!entry || !canMark(entry)) return;
    if (isMulti && range && anchor >= 0) {
      // Works in both directions: anchor 5 and index 2 cover rows 2 to 5. The anchor stays, so the
      // next Shift click spans a new range from the same row.
      const covered = entries.slice(Math.min(anchor, index), Math.max(anchor, index) + 1).filter(canChoose);
      onSelect({ paths: new Set(covered.map((each) => each.path)), current: index, anchor });
    } else if (isMulti && more && canChoose(entry)) {
      // Toggles one entry: the others stay if they were selected, this one stays if it was not.
      // The canChoose test drops a folder that was only marked, so it can't end up in a multiple
      // selection.
      const kept = entries.filter((each) => paths.has(each.path) !== (each === entry) && canChoose(each));
      onSelect({ paths: new Set(kept.map((each) => each.path)), current: index, anchor: index });
    } else {
      onSelect({ paths: new Set([entry.path]), current: index, anchor: index });
    }
  };

  /** Finds the next selectable row from here on, or else the nearest one in the other direction. */
  const find = (from: number, step: 1 | -1) => {
    // Clamping keeps a step past either end on the last or first row. In an empty list start is 0,
    // neither loop runs, and the result is -1.
    const start = Math.max(0, Math.min(entries.length - 1, from));
    for (let index = start; entries[index]; index += step) if (canMark(entries[index]!)) return index;
    for (let index = start; entries[index]; index -= step) if (canMark(entries[index]!)) return index;
    return -1;
  };

  const handleKey = (event: KeyboardEvent) => {
    const main = event.ctrlKey || event.metaKey;
    // One row less than fits, so a row of the old page stays in view: 600 pixels hold 20 rows and
    // move by 19.
    const page = Math.max(1, Math.floor(view.height / ROW_HEIGHT) - 1);
    const targets: Record<string, () => number> = {
      // The first key press selects the row that already has the keyboard focus.
      ArrowDown: () => find(paths.size > 0 ? current + 1 : current, 1),
      ArrowUp: () => find(paths.size > 0 ? current - 1 : current, -1),
      PageDown: () => find(current + page, 1),
      PageUp: () => find(current - page, -1),
      Home: () => find(0, 1),
      End: () => find(entries.length - 1, -1),
    };
    const target = targets[event.key];
    const entry = entries[current];

    // Must come before the test of target, since ArrowUp is also a key in targets.
    if (event.key === "Backspace" || (event.altKey && event.key === "ArrowUp")) onUp();
    else if (event.altKey) return;
    else if (target) {
      const index = target();
      // With Ctrl or Cmd only the focus moves. The selection stays, and Space with the same key
      // then toggles the focused row.
      if (main) onSelect({ ...selection, current: index });
      else choose(index, { range: event.shiftKey, more: false });
    } else if (event.key === "Enter") {
      if (entry && canMark(entry)) onOpen(entry);
    } else if (main && event.key === " ") choose(current, { range: false, more: true });
    else if (main && event.key.toLowerCase() === "a" && isMulti) {
      onSelect({ ...selection, paths: new Set(entries.filter(canChoose).map((each) => each.path)) });
    } else if (event.key.length === 1 && !main) findTyped(event.key);
    else return;
    // Reached only by keys handled above. The others return earlier and keep their usual effect,
    // such as Tab leaving the list.
    event.preventDefault();
  };

  const findTyped = (letter: string) => {
    const now = performance.now();
    const isContinued = now - typed.current.atMs < TYPING_PAUSE_MS;
    const text = (isContinued ? typed.current.text : "") + letter.toLowerCase();
    typed.current = { text, atMs: now };
    // Typing the same letter again goes to the next name. Typing more letters stays on a name that still matches.
    const wanted = /^(.)\1+$/.test(text) ? letter.toLowerCase() : text;
    // A single letter starts after the current row, longer text on the row itself. Max turns a
    // current of -1 into 0.
    const from = wanted.length > 1 ? Math.max(0, current) : current + 1;
    // All rows once, wrapping at the end: from 3 in a list of 5 gives 3, 4, 0, 1, 2.
    const order = [...entries.keys()].map((offset) => (from + offset) % entries.length);
    const index = order.find((each) => {
      const entry = entries[each]!;
      return canMark(entry) && entry.name.toLowerCase().startsWith(wanted);
    });
    if (index !== undefined) choose(index, { range: false, more: false });
  };

  // Scrolled to 3000 with a height of 600, first is 100 - 10 = 90 and last is 120 + 10 = 130,
  // which is exclusive.
  const first = Math.max(0, Math.floor(view.top / ROW_HEIGHT) - SPARE_ROWS);
  const last = Math.min(entries.length, Math.ceil((view.top + view.height) / ROW_HEIGHT) + SPARE_ROWS);
  // After a change to a shorter list, the old scroll position can put last below first until it is
  // measured again. Max then gives no rows instead of a negative length.
  const drawn = Array.from({ length: Math.max(0, last - first) }, (_, offset) => first + offset);
  // The current row is drawn even when it is scrolled far away, because aria-activedescendant
  // refers to its id and needs the element to exist.
  if (entries[current] && !drawn.includes(current)) drawn.push(current);

  return (
    <div
      ref={ref}
      role="listbox"
      aria-label="Files"
      aria-multiselectable={isMulti}
      aria-activedescendant={entries[current] && `${id}-${current}`}
      tabIndex={0}
      className={styles.list}
      onKeyDown={handleKey}
      onScroll={(event) => setView({ top: event.currentTarget.scrollTop, height: event.currentTarget.clientHeight })}
    >
      <div role="none" className={styles.rows} style={{ height: entries.length * ROW_HEIGHT }}>
        {drawn.map((index) => {
          const entry = entries[index]!;
          return (
            <div
              key={entry.path}
              id={`${id}-${index}`}
              role="option"
              aria-selected={paths.has(entry.path)}
              aria-disabled={!canMark(entry)}
              aria-setsize={entries.length}
              aria-posinset={index + 1}
              className={styles.row}
              style={{ top: index * ROW_HEIGHT }}
              data-current={index === current || undefined}
              onClick={(event: MouseEvent) =>
                choose(index, { range: event.shiftKey, more: event.ctrlKey || event.metaKey })
              }
              onDoubleClick={() => {
                if (canMark(entry)) onOpen(entry);
              }}
            >
              <span className={styles.icon} {...(entry.isFolder && { role: "img", "aria-label": "Folder" })}>
                <Icon of={entry.isFolder ? Folder : File} />
              </span>
              <span className={styles.name} title={entry.name}>
                {entry.name}
              </span>
              <span className={styles.size}>{!entry.isFolder && formatSize(entry.sizeBytes)}</span>
              <span className={styles.date}>{formatDate(entry.modifiedMs)}</span>
            </div>
          );
        })}
      </div>
    </div>
  );
}

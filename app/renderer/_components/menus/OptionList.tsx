/*
 * Draws the popup list of a combo box and reports what the pointer does in it, while the caller
 * keeps the state. Moving over or clicking an enabled row calls back with its key, and dismissing
 * the ground calls back with null. One ref ties the popover to its presence, its placement and the
 * scrolling to the marked row. The listbox element stays empty and owns the options by id, so row
 * ids must be unique in the page.
 */
import { Check, Download } from "lucide-react";
import { Fragment, useLayoutEffect, type KeyboardEvent, type ReactNode, type RefObject } from "react";
import { TextButtonExternal } from "../buttons/TextButtonExternal.tsx";
import { Icon } from "../Icon.tsx";
import { usePresence } from "../usePresence.ts";
import styles from "./ComboBox.module.css";
import { Ground } from "./Ground.tsx";
import menuStyles from "./menus.module.css";
import type { Rectangle } from "./placeMenu.ts";
import { useMenuPlace } from "./useMenuPlace.ts";

export interface ComboBoxOption {
  label: string;
  icon?: ReactNode;
  /** Says what is special about the option, at its right end. */
  mark?: ReactNode;
  /** Shown below the label. Links in it work even if the option is disabled. */
  secondaryText?: ReactNode;
  disabled?: boolean | undefined;
  /** Marks an option that has to be downloaded first. */
  download?: boolean | undefined;
  /** The key of the option's group. */
  optionGroup?: string | undefined;
}

export interface ComboBoxGroup {
  label: string;
  /**
   * Without this text no link is drawn, even if `linkHref` is set.
   */
  linkText?: string;
  linkHref?: string | undefined;
}

export interface OptionRow extends ComboBoxOption {
  key: string;
  id: string;
}

interface OptionListProps {
  ref: RefObject<HTMLDivElement | null>;
  id: string;
  /**
   * Rows of one group must be adjacent. A heading is drawn wherever the group differs from that of
   * the row before, so a split group would get its heading, and the heading's id, twice.
   */
  rows: readonly OptionRow[];
  groups: Readonly<Record<string, ComboBoxGroup>>;
  emptyText: string;
  chosen: string | null | undefined;
  marked: string | null;
  isOpen: boolean;
  /**
   * A new object makes `useMenuPlace` measure and place the list again, so pass the same one while
   * the field stays put.
   */
  anchor: Rectangle;
  striped: boolean | undefined;
  onMark: (key: string) => void;
  /** Called with null if the list closes without a choice. */
  onChoose: (key: string | null) => void;
  onKeyDown: (event: KeyboardEvent) => void;
}

/** The list of a combo box. The focus stays in the field, which tells screen readers which option is marked. */
export function OptionList(props: OptionListProps) {
  const { ref, id, rows, groups, emptyText, chosen, marked, isOpen, anchor, striped, onMark, onChoose, onKeyDown } =
    props;
  const isPresent = usePresence(isOpen, ref);
  useMenuPlace(ref, isOpen, anchor, "below");
  // Must come after `useMenuPlace`, whose layout effect shows the popover: a hidden one has no
  // boxes to scroll to. `marked` is no dependency, so marking another row later doesn't scroll
  // here.
  useLayoutEffect(() => {
    if (isOpen) ref.current?.querySelector("[data-marked=true]")?.scrollIntoView({ block: "nearest" });
  }, [isOpen, ref]);

  // Has to follow the hooks, which React needs in the same order on each render.
  if (!isPresent) return null;
  return (
    <>
      <Ground isOpen={isOpen} onDismiss={() => onChoose(null)} />
      <div
        ref={ref}
        popover="manual"
        className={`${menuStyles.menu} ${styles.list}`}
        data-striped={striped}
        data-borrows-focus=""
        onMouseDown={(event) => event.preventDefault()}
        onClick={(event) => event.stopPropagation()}
        onKeyDown={onKeyDown}
      >
        {/* A listbox must not contain links, so it only refers to the options with `aria-owns`. */}
        <div role="listbox" id={id} aria-label="Options" aria-owns={rows.map((row) => row.id).join(" ")} />
        {rows.length === 0 && <div className={styles.empty}>{emptyText}</div>}
        {rows.map((row, index) => {
          const { key, optionGroup, disabled = false } = row;
          // A key that is missing in `groups` gives undefined. The row then appears without a
          // heading or a group description.
          const group = optionGroup === undefined ? undefined : groups[optionGroup];
          // With the id `site` and the group `incompatible`, this is `site-group-incompatible`.
          // The option names it in `aria-describedby`, as the heading lies outside the listbox.
          const groupId = group && `${id}-group-${optionGroup}`;
          const secondaryId = row.secondaryText ? `${row.id}-more` : undefined;
          return (
            <Fragment key={key}>
              {group && optionGroup !== rows[index - 1]?.optionGroup && (
                <div className={styles.group} id={groupId}>
                  {group.label}
                  {group.linkText && (
                    <TextButtonExternal inline href={group.linkHref ?? ""}>
                      {group.linkText}
                    </TextButtonExternal>
                  )}
                </div>
              )}
              <div
                className={styles.option}
                data-disabled={disabled}
                data-marked={key === marked}
                onPointerMove={() => !disabled && onMark(key)}
                onClick={() => !disabled && onChoose(key)}
              >
                <div
                  role="option"
                  id={row.id}
                  aria-selected={key === chosen}
                  aria-disabled={disabled}
                  aria-describedby={[groupId, secondaryId].filter(Boolean).join(" ") || undefined}
                  aria-description={row.download ? "Will be downloaded" : undefined}
                  className={styles.line}
                >
                  {row.icon}
                  <span className={styles.label}>{row.label}</span>
                  {row.mark}
                  {row.download && <Icon of={Download} />}
                  {key === chosen && <Icon of={Check} />}
                </div>
                {secondaryId && (
                  <div className={styles.secondary} id={secondaryId}>
                    {row.secondaryText}
                  </div>
                )}
              </div>
            </Fragment>
          );
        })}
      </div>
    </>
  );
}

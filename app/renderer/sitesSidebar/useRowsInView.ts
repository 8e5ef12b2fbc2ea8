import { useLayoutEffect, useState, type RefObject } from "react";
import { useLatest } from "../_hooks/useLatest.ts";

interface Range {
  first: number;
  end: number;
}

/** Rows beyond the visible ones, in steps of which the range changes, so that scrolling shows no gaps. */
const STEP = 12;

interface RowsInViewOptions {
  rowCount: number;
  isFolded: boolean;
  /** Changes when something may have moved the list. */
  surroundings: unknown;
}

/**
 * Finds out which of a list's equally high rows are in or near the visible part of the area that scrolls. In a folded
 * list, they stay as they are.
 */
export function useRowsInView(
  list: RefObject<HTMLElement | null>,
  { rowCount, isFolded, surroundings }: RowsInViewOptions,
): Range {
  const [range, setRange] = useState<Range>({ first: 0, end: 0 });
  const latestIsFolded = useLatest(isFolded);
  const [measure] = useState(() => () => {
    const element = list.current;
    const area = element?.closest("nav")?.getBoundingClientRect();
    if (!element || !area || latestIsFolded.current) return;
    const { top, height } = element.getBoundingClientRect();
    const rowHeight = height / Number(element.dataset.count);
    // An empty list has no rows to measure.
    if (!(rowHeight > 0)) return;
    // Rounded, because most movements should not render anything.
    const first = STEP * Math.floor((area.top - top) / rowHeight / STEP - 1);
    const end = STEP * Math.ceil((area.bottom - top) / rowHeight / STEP + 1);
    setRange((shown) => (shown.first === first && shown.end === end ? shown : { first, end }));
  });

  useLayoutEffect(measure, [measure, rowCount, isFolded, surroundings]);

  useLayoutEffect(() => {
    const area = list.current!.closest("nav")!;
    area.addEventListener("scroll", measure, { passive: true });
    const observer = new ResizeObserver(measure);
    observer.observe(area);
    observer.observe(area.firstElementChild!);
    return () => {
      area.removeEventListener("scroll", measure);
      observer.disconnect();
    };
  }, [list, measure]);

  return { first: Math.max(range.first, 0), end: Math.min(range.end, rowCount) };
}

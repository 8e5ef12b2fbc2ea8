import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { useRef, useState, type FocusEvent } from "react";

interface VirtualRows {
  count: number;
  /** In pixels. */
  getHeight: (index: number) => number;
  /** How far below the top of the scrolling area the first row begins. */
  top?: number;
}

/** Rows up to this many pixels outside the visible area are rendered too, so that scrolling shows no gaps. */
const BEYOND = 640;

/** Finds the rows of a long list that have to be rendered: the visible ones, some around them, and the one with the focus. */
export function useVirtualRows({ count, getHeight, top = 0 }: VirtualRows) {
  const scroller = useRef<HTMLDivElement>(null);
  const [focusedIndex, setFocusedIndex] = useState<number | null>(null);

  // oxlint-disable-next-line react/incompatible-library -- Its results are only used in this render.
  const virtualizer = useVirtualizer({
    count,
    getScrollElement: () => scroller.current,
    estimateSize: getHeight,
    scrollMargin: top,
    overscan: count > 0 ? Math.ceil(BEYOND / getHeight(0)) : 0,
    // Without the row with the focus, the Tab key would start again at the top of the page.
    rangeExtractor: (range) => {
      const indexes = defaultRangeExtractor(range);
      if (focusedIndex === null || focusedIndex >= count || indexes.includes(focusedIndex)) return indexes;
      return [...indexes, focusedIndex].sort((one, other) => one - other);
    },
  });

  return {
    scroller,
    rows: virtualizer.getVirtualItems(),
    totalHeight: virtualizer.getTotalSize(),
    /** Each row calls this when it gets the focus. */
    onRowFocus: setFocusedIndex,
    /** For the scrolling area. */
    onBlur: ({ currentTarget, relatedTarget }: FocusEvent) => {
      if (!currentTarget.contains(relatedTarget)) setFocusedIndex(null);
    },
  };
}

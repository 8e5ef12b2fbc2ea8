import { defaultRangeExtractor, useVirtualizer } from "@tanstack/react-virtual";
import { useRef, useState, type ReactNode } from "react";
import styles from "./VirtualTable.module.css";
import { VirtualTableCell, VirtualTableRow } from "./VirtualTableRow.tsx";

interface VirtualTableHeader {
  key: string;
  title?: ReactNode;
  /** In pixels. Columns without a width share the remaining space. */
  width?: number;
}

export interface VirtualTableProps<Row> {
  data: readonly Row[];
  headers: readonly VirtualTableHeader[];
  /** The field whose value identifies the row. */
  rowKey: keyof Row;
  /**
   * Renders a cell. If it returns nothing, the table shows the column's title or the row's field. The row is null for
   * header cells. `change` sets the row's field and calls `onChangeRowData`.
   */
  cellRenderer?: (key: string, row: Row | null, isHeader: boolean, change: (value: unknown) => void) => ReactNode;
  /** Wraps a rendered row. */
  rowRenderer?: (row: Row, drawnRow: ReactNode) => ReactNode;
  onRowClick?: (row: Row) => void;
  onChangeRowData?: (change: { colKey: string; rowData: Row }) => void;
  /** In pixels. */
  rowHeight?: number;
  headerHeight?: number;
  "aria-label": string;
}

/** Rows up to this many pixels outside the visible area are rendered too, so that scrolling shows no gaps. */
const BEYOND = 640;

/** A table that fills its container and scrolls. It only renders the visible rows and some around them. */
export function VirtualTable<Row extends object>(props: VirtualTableProps<Row>) {
  const { data, headers, rowKey, cellRenderer, rowHeight = 44, headerHeight = 32, "aria-label": label } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const [focusedIndex, setFocusedIndex] = useState<number | null>(null);

  // oxlint-disable-next-line react/incompatible-library -- Its results are only used in this render.
  const virtualizer = useVirtualizer({
    count: data.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => rowHeight,
    scrollMargin: headerHeight,
    overscan: Math.ceil(BEYOND / rowHeight),
    // Always render the row with the focus. Without it, the Tab key would start again at the top of the page.
    rangeExtractor: (range) => {
      const indexes = defaultRangeExtractor(range);
      if (focusedIndex === null || focusedIndex >= data.length || indexes.includes(focusedIndex)) return indexes;
      return [...indexes, focusedIndex].sort((one, other) => one - other);
    },
  });

  const gridTemplateColumns = headers.map(({ width }) => (width ? `${width}px` : "minmax(0, 1fr)")).join(" ");
  return (
    <div
      ref={scroller}
      role="table"
      aria-label={label}
      aria-rowcount={data.length + 1}
      // Lets the keyboard focus the table and scroll it.
      tabIndex={0}
      className={styles.table}
      onBlur={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget)) setFocusedIndex(null);
      }}
    >
      <div role="rowgroup" className={styles.head}>
        <div role="row" aria-rowindex={1} className={styles.row} style={{ gridTemplateColumns, height: headerHeight }}>
          {headers.map(({ key, title }) => (
            <VirtualTableCell key={key} isHeader drawn={cellRenderer?.(key, null, true, () => {})} own={title} />
          ))}
        </div>
      </div>
      <div role="rowgroup" className={styles.body} style={{ height: virtualizer.getTotalSize() }}>
        {virtualizer.getVirtualItems().map(({ index, start }) => (
          <VirtualTableRow<Row>
            key={String(data[index]![rowKey])}
            table={props}
            row={data[index]!}
            index={index}
            top={start - headerHeight}
            height={rowHeight}
            gridTemplateColumns={gridTemplateColumns}
            onFocus={setFocusedIndex}
          />
        ))}
      </div>
    </div>
  );
}

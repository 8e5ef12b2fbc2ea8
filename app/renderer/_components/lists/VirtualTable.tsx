import type { ReactNode } from "react";
import { useVirtualRows } from "./useVirtualRows.ts";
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

/** A table that fills its container and scrolls. It only renders the visible rows and some around them. */
export function VirtualTable<Row extends object>(props: VirtualTableProps<Row>) {
  const { data, headers, rowKey, cellRenderer, rowHeight = 44, headerHeight = 32, "aria-label": label } = props;
  const { scroller, rows, totalHeight, onRowFocus, onBlur } = useVirtualRows({
    count: data.length,
    getHeight: () => rowHeight,
    top: headerHeight,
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
      onBlur={onBlur}
    >
      <div role="rowgroup" className={styles.head}>
        <div role="row" aria-rowindex={1} className={styles.row} style={{ gridTemplateColumns, height: headerHeight }}>
          {headers.map(({ key, title }) => (
            <VirtualTableCell key={key} isHeader drawn={cellRenderer?.(key, null, true, () => {})} own={title} />
          ))}
        </div>
      </div>
      <div role="rowgroup" className={styles.body} style={{ height: totalHeight }}>
        {rows.map(({ index, start }) => (
          <VirtualTableRow<Row>
            key={String(data[index]![rowKey])}
            table={props}
            row={data[index]!}
            index={index}
            top={start - headerHeight}
            height={rowHeight}
            gridTemplateColumns={gridTemplateColumns}
            onFocus={onRowFocus}
          />
        ))}
      </div>
    </div>
  );
}

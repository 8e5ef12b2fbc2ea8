import { memo, type ReactNode } from "react";
import { Text } from "../text/Text.tsx";
import type { VirtualTableProps } from "./VirtualTable.tsx";
import styles from "./VirtualTable.module.css";

interface VirtualTableRowProps<Row> {
  /** The table's props. The object stays the same while the user scrolls, so only new rows have to render. */
  table: VirtualTableProps<Row>;
  row: Row;
  index: number;
  top: number;
  height: number;
  gridTemplateColumns: string;
  onFocus: (index: number) => void;
}

function DrawnRow<Row extends object>(props: VirtualTableRowProps<Row>) {
  const { table, row, index, top, height, gridTemplateColumns, onFocus } = props;
  const { headers, cellRenderer, rowRenderer, onRowClick, onChangeRowData } = table;

  const drawn = (
    <div
      role="row"
      aria-rowindex={index + 2}
      className={styles.row}
      data-clickable={onRowClick !== undefined}
      style={{ gridTemplateColumns, height, top }}
      onClick={onRowClick && (() => onRowClick(row))}
      onFocus={() => onFocus(index)}
    >
      {headers.map(({ key }) => {
        const change = (value: unknown) => {
          Object.assign(row, { [key]: value });
          onChangeRowData?.({ colKey: key, rowData: row });
        };
        const own = (row as Record<string, ReactNode>)[key];
        return <VirtualTableCell key={key} drawn={cellRenderer?.(key, row, false, change)} own={own} />;
      })}
    </div>
  );
  return rowRenderer ? rowRenderer(row, drawn) : drawn;
}

export const VirtualTableRow = memo(DrawnRow) as typeof DrawnRow;

interface VirtualTableCellProps {
  isHeader?: boolean;
  drawn: ReactNode;
  /** Shown if `drawn` is empty. */
  own: ReactNode;
}

export function VirtualTableCell({ isHeader = false, drawn, own }: VirtualTableCellProps) {
  const content = drawn === undefined || drawn === null || drawn === false ? own : drawn;
  return (
    // Screen readers announce column headers, so an empty one gets the role of a plain cell.
    <div role={isHeader && content ? "columnheader" : "cell"} className={styles.cell}>
      {typeof content === "string" ? <Text ellipsis>{content}</Text> : content}
    </div>
  );
}

import { ChevronDown } from "lucide-react";
import { useId, type ReactNode } from "react";
import { Icon } from "../Icon.tsx";
import styles from "./AccordionItem.module.css";

interface AccordionItemProps {
  header?: ReactNode;
  /** The name of the section, if the header contains more than that. */
  label?: string;
  opened: boolean;
  onToggle: () => void;
  /** Where a click opens and closes the item: only on the caret, or anywhere in the header. */
  clickArea?: "caret" | "header";
  hideCaret?: boolean;
  /** Renders only the children, which are then always visible. */
  noHeader?: boolean;
  children: ReactNode;
}

/** A section of a list that can be collapsed. */
export function AccordionItem(props: AccordionItemProps) {
  const { header, label, opened, onToggle, clickArea = "caret", hideCaret = false, noHeader = false, children } = props;
  const id = useId();
  if (noHeader) return children;

  return (
    <div>
      <div className={styles.header} onClick={clickArea === "header" ? onToggle : undefined}>
        <button
          type="button"
          className={styles.caret}
          data-hidden={hideCaret}
          aria-label={label}
          aria-labelledby={label === undefined ? `${id}-header` : undefined}
          aria-expanded={opened}
          aria-controls={`${id}-body`}
          onClick={clickArea === "header" ? undefined : onToggle}
        >
          <Icon of={ChevronDown} />
        </button>
        <div className={styles.content} id={`${id}-header`}>
          {header}
        </div>
      </div>
      <div className={styles.fold} id={`${id}-body`} data-opened={opened}>
        <div>{children}</div>
      </div>
    </div>
  );
}

import { useId, useRef, useState, type KeyboardEvent, type ReactElement, type ReactNode } from "react";
import { Container } from "../text/Container.tsx";
import styles from "./RadioBlock.module.css";

export interface RadioBlockOption {
  label?: ReactNode;
  /** Shown below the label. May contain links and buttons. Names the option if there is no label. */
  content?: ReactNode;
  disabled?: boolean;
  /** Wraps the option, for example in a tooltip. */
  container?: ReactElement;
}

interface RadioBlockProps {
  /** By key, in display order. */
  options: Readonly<Record<string, RadioBlockOption>>;
  /** The key that is selected at first. When this prop changes, the selection follows. */
  default?: string | null | undefined;
  onChange: (key: string) => void;
  direction?: "horizontal" | "vertical";
  /** Horizontal options get equal widths and fill the row. */
  fullWidth?: boolean;
  id?: string;
  "aria-label"?: string;
  "aria-labelledby"?: string;
}

/** Radio buttons for a few options, with room to explain each one. */
export function RadioBlock(props: RadioBlockProps) {
  const { options, default: start = null, onChange, direction = "horizontal", fullWidth, ...group } = props;
  const [state, setState] = useState({ start, chosen: start });
  if (state.start !== start) setState({ start, chosen: start });
  const { chosen } = state;
  const block = useRef<HTMLDivElement>(null);
  const id = useId();

  const entries = Object.entries(options);
  const enabled = entries.filter(([, option]) => !option.disabled).map(([key]) => key);
  // As in other radio groups, the Tab key stops only at the selected option.
  const stop = chosen !== null && enabled.includes(chosen) ? chosen : enabled[0];

  const choose = (key: string | undefined) => {
    if (key === undefined || options[key]?.disabled) return;
    block.current?.querySelector<HTMLElement>(`[data-key="${CSS.escape(key)}"]`)?.focus();
    if (key === chosen) return;
    setState({ start, chosen: key });
    onChange(key);
  };

  const handleKey = (event: KeyboardEvent, key: string) => {
    const index = enabled.indexOf(key);
    if (event.key === " ") choose(key);
    else if (["ArrowDown", "ArrowRight"].includes(event.key)) choose(enabled[(index + 1) % enabled.length]);
    else if (["ArrowUp", "ArrowLeft"].includes(event.key)) choose(enabled.at(index - 1));
    else return;
    event.preventDefault();
  };

  return (
    <div
      {...group}
      ref={block}
      role="radiogroup"
      className={styles.block}
      data-direction={direction}
      data-full-width={fullWidth}
    >
      {entries.map(([key, { label, content, disabled = false, container }], index) => {
        const labelId = `${id}-${index}-label`;
        const contentId = `${id}-${index}-content`;
        return (
          <Container key={key} element={container}>
            <div
              className={styles.option}
              data-chosen={key === chosen}
              data-disabled={disabled}
              onClick={({ target }) => {
                // Links and buttons in an option have their own purpose.
                if (!(target as Element).closest("a, button")) choose(key);
              }}
            >
              {/* Screen readers ignore links inside a radio button, so the texts are beside it and not in it. */}
              <div
                role="radio"
                className={styles.radio}
                // Disabled options with a tooltip can be focused too, because it may say how to enable them.
                tabIndex={key === stop || (disabled && container) ? 0 : -1}
                aria-checked={key === chosen}
                aria-disabled={disabled}
                aria-labelledby={label ? labelId : contentId}
                aria-describedby={label && content ? contentId : undefined}
                data-key={key}
                onKeyDown={(event) => handleKey(event, key)}
              />
              {label && (
                <div className={styles.label} id={labelId}>
                  {label}
                </div>
              )}
              {content && (
                <div className={styles.content} id={contentId}>
                  {content}
                </div>
              )}
            </div>
          </Container>
        );
      })}
    </div>
  );
}

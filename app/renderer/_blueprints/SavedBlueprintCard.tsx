/*
 * Draws one saved Blueprint as a card with its name, a date, a button for its details and, on
 * request, a menu. The card keeps no state of its own. Renaming and deleting are passed to the
 * parent's handlers with the name, while the details open in a modal from here.
 */
import type { Blueprint } from "../../shared/types/Blueprint.ts";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { ContextMenu } from "../_components/menus/ContextMenu.tsx";
import { Text } from "../_components/text/Text.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import styles from "./SavedBlueprintCard.module.css";
import { invokeShowBpDetailsModal } from "./ShowDetailsModal.tsx";

interface SavedBlueprintCardProps {
  blueprint: Blueprint;
  /** Adds a menu with the two actions below. Both get the Blueprint's name. */
  showDropdown?: boolean;
  /**
   * Both handlers are optional, even with the menu. Without one, its menu item is still there, but
   * a click on it does nothing.
   */
  renameHandler?: (name: string) => void;
  deleteHandler?: (name: string) => void;
  className?: string | undefined;
}

export function SavedBlueprintCard(props: SavedBlueprintCardProps) {
  // The default for `className` keeps the word "undefined" out of the class attribute, which is
  // put together as a string below.
  const { blueprint, showDropdown, renameHandler, deleteHandler, className = "" } = props;
  // `created` can be undefined, and three things depend on it. Without it, the card shows
  // `lastModified` as the date, disables the button for the details, and lets the tooltip explain
  // why. With it, the tooltip stays hidden.
  const { name, created, lastModified } = blueprint;
  const showDetails = () => {
    analyticsV2.trackEvent("v2_blueprint_show_details");
    invokeShowBpDetailsModal(blueprint);
  };
  return (
    <article className={`${styles.card} ${className}`}>
      <div className={styles.name}>
        <Text bold ellipsis>
          {name}
        </Text>
      </div>
      <Text size="small" dimmed>
        Created: {created ?? lastModified}
      </Text>
      <div className={styles.action}>
        <Tooltip
          hideTooltip={created !== undefined}
          position="bottom-start"
          content={
            <>
              Details are only available for Blueprints
              <br />
              created with Orvel version 6.4.1 or later
            </>
          }
        >
          <TextButton disabled={created === undefined} onClick={showDetails}>
            Show details
          </TextButton>
        </Tooltip>
      </div>
      {showDropdown && (
        <div className={styles.menu}>
          <ContextMenu
            aria-label={`Actions for ${name}`}
            items={[
              { label: "Rename", onClick: () => renameHandler?.(name) },
              { label: "Delete", color: "red", onClick: () => deleteHandler?.(name) },
            ]}
          />
        </div>
      )}
    </article>
  );
}

/*
 * Shows a group's name and a button for its menu, or an input in their place while `renaming` is
 * true. The parent owns that flag, and the header hands its setter to the menu, so that a menu
 * entry can start the rename. A right click and the button both end in `openMenu` and differ in
 * the position and in whether the button stays active until the menu closes.
 */
import { memo, useState, type ComponentProps, type MouseEvent } from "react";
import { ThreeDotButton } from "../_components/buttons/ThreeDotButton.tsx";
import { Tooltip } from "../_components/feedback/Tooltip.tsx";
import { Text } from "../_components/text/Text.tsx";
import type { SiteGroup } from "../_graphql/answers.ts";
import { SaveInput } from "./SaveInput.tsx";
import styles from "./SiteListGroup.module.css";
import { act, withActions } from "./withActions.ts";

interface SiteListGroupHeaderProps {
  group: SiteGroup;
  renaming: boolean;
  setRenaming: (renaming: boolean) => void;
  /** Shows a tooltip around the header. */
  container?: ComponentProps<typeof Tooltip> | undefined;
}

/** The name of a group and its menu, or the field for a new name. */
export const SiteListGroupHeader = memo(function SiteListGroupHeader(props: SiteListGroupHeaderProps) {
  const { group, renaming, setRenaming, container } = props;
  const { id, name } = group;
  const [threeDotActive, setThreeDotActive] = useState(false);

  if (renaming) {
    const rename = async (text: string) => {
      // An empty input keeps the old name: for the group "Work", saving "" sends "Work" again. The
      // input is closed only after the change is done.
      await withActions(({ renameSiteGroup }) => renameSiteGroup(id, text || name));
      setRenaming(false);
    };
    const close = () => setRenaming(false);
    return (
      <SaveInput
        aria-label="Name of the group"
        autofocus
        highlightText
        allowEmpty
        placeholder={name}
        onSave={rename}
        onClose={close}
        onBlur={close}
      />
    );
  }

  const openMenu = (place: { x: number; y: number; onClose?: () => void }) =>
    act(({ createSiteGroupMenu }) => {
      // The menu is built anew for each opening, so it gets the group as last rendered.
      window.desktopShell.popupMenu(createSiteGroupMenu({ group, setRenaming }), place);
    });
  const openMenuAtPointer = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    openMenu({ x: event.clientX, y: event.clientY });
  };
  const openMenuAtButton = (event: MouseEvent) => {
    // The header is the click area of the accordion, so without this a click on the button could
    // fold the group as well.
    event.stopPropagation();
    const { left, top } = event.currentTarget.getBoundingClientRect();
    setThreeDotActive(true);
    // Places the menu 25 pixels below the top edge of the button, in whole pixels: a button at
    // left 200.6 and top 80.4 gives x 200 and y 105.
    openMenu({ x: Math.floor(left), y: Math.floor(top) + 25, onClose: () => setThreeDotActive(false) });
  };

  const header = (
    <div className={styles.header} onContextMenu={openMenuAtPointer}>
      <span className={styles.name}>
        <Text tag="span" ellipsis>
          {name}
        </Text>
      </span>
      <span className={styles.dots} data-active={threeDotActive}>
        <ThreeDotButton
          aria-label="More actions"
          active={threeDotActive}
          onClick={openMenuAtButton}
          onKeyDown={(event) => event.stopPropagation()}
        />
      </span>
    </div>
  );
  return container ? <Tooltip {...container}>{header}</Tooltip> : header;
});

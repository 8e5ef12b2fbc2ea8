/*
 * Renders the settings pane that an add-on describes in its menu item, either as one component of
 * its own or as a list of sections with rows. Both forms get the same merged props, among them the
 * setter with which the add-on switches the Apply button on or off. Apply calls the add-on's
 * handler and then disables the button again.
 */
import { useState } from "react";
import { TableList } from "../_components/lists/TableList.tsx";
import { TableListRow } from "../_components/lists/TableListRow.tsx";
import type { AddonPaneProps, PreferencesMenuItem, PreferencesSection } from "./addonMenuItems.ts";
import { PreferencesSubHeading } from "./PreferencesSubHeading.tsx";
import type { SettingsPageProps } from "./SettingsPage.tsx";
import { SettingsPane } from "../_page/SettingsPane.tsx";
import { toStartCase } from "./toStartCase.ts";

interface AddonSettingsProps {
  menuItem: PreferencesMenuItem;
  pageProps: SettingsPageProps;
}

/** The pane of an add-on. The add-on itself stores what the user changes there. */
export function AddonSettings({ menuItem, pageProps }: AddonSettingsProps) {
  const { displayName, onApply, sections, sectionsProps } = menuItem;
  // Apply starts disabled and nothing here enables it, so the add-on's component has to call the
  // setter with false once there is something to apply.
  const [isApplyDisabled, setApplyButtonDisabled] = useState(true);
  // Later spreads win: the add-on's own props replace page props of the same name, but neither can
  // replace the setter.
  const componentProps = { ...pageProps, ...sectionsProps, setApplyButtonDisabled };
  // Array.isArray doesn't narrow readonly arrays, hence the cast. The capital letter matters,
  // because JSX takes a lower-case name for an HTML element.
  const Override = Array.isArray(sections) ? undefined : (sections as Exclude<typeof sections, readonly unknown[]>);

  return (
    <SettingsPane
      title={displayName}
      disabledApply={isApplyDisabled}
      onApply={() => {
        // If this throws, the next line isn't reached and the button stays enabled for another
        // try.
        onApply();
        setApplyButtonDisabled(true);
      }}
    >
      {Override && <Override {...componentProps} />}
      {Array.isArray(sections) &&
        (sections as readonly PreferencesSection[]).map((section, index) => (
          <Section key={index} {...section} componentProps={componentProps} />
        ))}
    </SettingsPane>
  );
}

/**
 * An add-on may give a single row or an array of rows; wrapping and flattening turns both into an
 * array. Row names serve as React keys, so they have to differ within a section.
 */
function Section({ subHeader, rows, componentProps }: PreferencesSection & { componentProps: AddonPaneProps }) {
  return (
    <>
      {subHeader && <PreferencesSubHeading>{toStartCase(subHeader)}</PreferencesSubHeading>}
      <TableList kind="settings">
        {[rows].flat().map(({ name, component: Value }) => (
          <TableListRow key={name} label={name}>
            <Value {...componentProps} />
          </TableListRow>
        ))}
      </TableList>
    </>
  );
}

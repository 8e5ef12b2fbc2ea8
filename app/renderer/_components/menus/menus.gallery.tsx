/*
 * Lists sample states of the selects, combo boxes and menus for the gallery, each as a name, an
 * optional width and a render function. Examples that react to input sit in `Held`, which gives
 * its child function the current value and a way to change it. The others get fixed values and a
 * callback that does nothing. The option tables at the top are shared, so changing a key there
 * also affects the start values below.
 */
import { MemoryRouter } from "react-router-dom";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Held } from "../../gallery/Held.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { BackupIcon, ConnectPushIcon } from "../icons/icons.tsx";
import { TabNav } from "../navigation/TabNav.tsx";
import { ComboBox } from "./ComboBox.tsx";
import { ContextMenu } from "./ContextMenu.tsx";
import { TarnDropdown } from "./TarnDropdown.tsx";
import { TarnSelect } from "./TarnSelect.tsx";

/**
 * Mixes both forms that `TarnSelect` accepts: it turns the plain string "8.2.29" into `{ label:
 * "8.2.29" }` and passes objects on. The keys stay in this order because they have two dots. A
 * whole number such as "8" as a key would move to the front.
 */
const versions = {
  "8.3.23": { label: "8.3.23", download: true },
  "8.2.29": "8.2.29",
  "8.1.33": { label: "8.1.33", download: true },
  "8.0.30": "8.0.30",
  "7.4.33": "7.4.33",
};

/**
 * `value` replaces the key as the option's identity, so the first option is chosen with
 * "nginx-1.26.1", not with "nginx".
 */
const loadServers = async () => ({
  nginx: { label: "nginx", value: "nginx-1.26.1" },
  apache: { label: "Apache", value: "apache-2.4.43", download: true },
});

/**
 * The two incompatible sites stand next to each other, so that their group gets a single heading.
 * The last one also puts a button into a disabled option.
 */
const sites = {
  bakery: { label: "Northwind Bakery", icon: <ConnectPushIcon /> },
  dental: { label: "Harbour Dental", icon: <ConnectPushIcon /> },
  intranet: { label: "Old intranet", icon: <ConnectPushIcon />, disabled: true, optionGroup: "incompatible" },
  books: {
    label: "Lantern Books",
    icon: <ConnectPushIcon />,
    disabled: true,
    optionGroup: "incompatible",
    secondaryText: <TextButton inline>Enable staging</TextButton>,
  },
};

/**
 * The key must equal the `optionGroup` of the sites above, or their heading is not drawn.
 */
const optionGroups = {
  incompatible: { label: "Incompatible sites", linkText: "More info", linkHref: "https://example.com/help" },
};

/**
 * For examples whose value stays as it is, whatever the user does.
 */
const nothing = () => {};

/**
 * Elements are created only when `render` is called, so importing this list mounts nothing and
 * starts no loader.
 */
export const examples: GalleryExample[] = [
  {
    name: "TarnSelect",
    width: 208,
    render: () => (
      <Held start="8.2.29">
        {(value, change) => <TarnSelect label="PHP version" options={versions} value={value} onChange={change} />}
      </Held>
    ),
  },
  {
    name: "TarnSelect: nothing chosen",
    width: 208,
    // The type argument is needed because `start={null}` alone would infer a value that can only
    // be null, and `change` would then reject a version.
    render: () => (
      <Held<string | null> start={null}>
        {(value, change) => (
          <TarnSelect
            label="PHP version"
            size="large"
            placeholder="Select PHP version"
            options={versions}
            value={value}
            onChange={change}
          />
        )}
      </Held>
    ),
  },
  {
    name: "TarnSelect: loading",
    width: 208,
    // The promise never settles, so `loaded` in `TarnSelect` stays null and the loading state
    // remains. The loader is a new function on each render, which is harmless because the select
    // calls it only after mounting.
    render: () => (
      <TarnSelect label="PHP version" optionsLoader={() => new Promise(() => {})} value={null} onChange={nothing} />
    ),
  },
  {
    name: "TarnSelect: disabled",
    width: 208,
    render: () => <TarnSelect label="PHP version" options={versions} value="8.2.29" onChange={nothing} disabled />,
  },
  {
    name: "TarnSelect: quiet",
    // Until the loader's promise resolves, the options are empty and the start value matches none
    // of them. Then it matches the `value` of the first option.
    render: () => (
      <div style={{ display: "flex", alignItems: "center", gap: 16 }}>
        <Held start="nginx-1.26.1">
          {(value, change) => (
            <TarnSelect quiet aria-label="Web server" optionsLoader={loadServers} value={value} onChange={change} />
          )}
        </Held>
        <TextButton>Apply</TextButton>
      </div>
    ),
  },
  {
    name: "ComboBox",
    width: 320,
    render: () => (
      <Held start="bakery">
        {(value, change) => (
          <ComboBox
            aria-label="Site"
            placeholder="Select a site"
            showChosenIcon
            options={sites}
            optionGroups={optionGroups}
            value={value}
            onChange={change}
          />
        )}
      </Held>
    ),
  },
  {
    name: "ComboBox: striped",
    width: 320,
    render: () => (
      <Held<string | null> start={null}>
        {(value, change) => (
          <ComboBox
            aria-label="Environment type"
            placeholder="Select environment type"
            striped
            options={{
              production: { label: "production" },
              staging: { label: "staging" },
              development: { label: "development" },
            }}
            value={value}
            onChange={change}
          />
        )}
      </Held>
    ),
  },
  {
    name: "ComboBox: loading",
    width: 320,
    // `TarnSelect` derives `isLoading` from its loader, but `ComboBox` takes it directly, so no
    // pending promise is needed here.
    render: () => (
      <ComboBox aria-label="Site" isLoading loadingText="Loading sites…" options={{}} value={null} onChange={nothing} />
    ),
  },
  {
    name: "ComboBox: invalid",
    width: 320,
    render: () => (
      <ComboBox
        label="Environment"
        placeholder="Select environment"
        emptyText="No environments available"
        invalidText="Please select an environment."
        options={{}}
        value={null}
        onChange={nothing}
      />
    ),
  },
  {
    name: "TarnDropdown",
    // A string as the child gives the default button, with the icon at its left and a chevron at
    // its right.
    render: () => (
      <TarnDropdown
        icon={<BackupIcon />}
        items={[
          { label: "All storage providers", onClick: nothing },
          { label: "Manage storage providers", onClick: nothing },
        ]}
      >
        All storage providers
      </TarnDropdown>
    ),
  },
  {
    name: "TarnDropdown: own button",
    // An element as the child is cloned with the trigger's `onClick` and ARIA props, so it has to
    // be a component that passes them on. `icon` would have no effect here.
    render: () => (
      <TarnDropdown items={[{ label: "Open the log", onClick: nothing }]}>
        <TextButton>More</TextButton>
      </TarnDropdown>
    ),
  },
  {
    name: "TarnDropdown: in a tab bar",
    width: 480,
    // The offset moves the anchor 15 pixels to the right and, being negative, 10 pixels into the
    // button. With the button's lower edge at 40, the menu starts at 30 instead of the default 44.
    render: () => (
      <MemoryRouter initialEntries={["/site"]}>
        <TabNav aria-label="Site" tabs={[{ path: "/site/tools", label: "Tools" }]}>
          <TarnDropdown active offset={[15, -10]} items={[{ label: "Open the log", onClick: nothing }]}>
            <TextButton>More</TextButton>
          </TarnDropdown>
        </TabNav>
      </MemoryRouter>
    ),
  },
  {
    name: "ContextMenu",
    // Each action replaces the text beside the button, which shows which item ran. The check marks
    // are fixed: choosing "Clients" changes the text, but the item stays checked.
    render: () => (
      <Held start="Northwind Bakery">
        {(last, act) => (
          <div style={{ display: "flex", alignItems: "center", gap: 8 }}>
            {last}
            <ContextMenu
              aria-label="Site actions"
              items={[
                { label: "Open site", enabled: false, onClick: () => act("Opened") },
                { label: "Site folder", onClick: () => act("Folder") },
                { type: "separator" },
                {
                  label: "Move to group",
                  submenu: [
                    { label: "Clients", type: "checkbox", checked: true, onClick: () => act("Clients") },
                    { label: "Sites", type: "checkbox", onClick: () => act("Sites") },
                    { type: "separator" },
                    { label: "Create new group", onClick: () => act("New group") },
                  ],
                },
                { type: "separator" },
                { label: "Delete", color: "red", onClick: () => act("Deleted") },
              ]}
            />
          </div>
        )}
      </Held>
    ),
  },
  { name: "ContextMenu: no items", render: () => <ContextMenu items={[]} /> },
];

/*
 * Exports the gallery examples for the input components, each with a name, a `render` function
 * and, where needed, a width. Components that leave their value to the parent sit in a `Held`,
 * which hands them a value and a function to change it, so that they respond to the user. Plain
 * text fields use `defaultValue` instead and leave the text to the browser. Examples of a fixed
 * state pass an `onChange` that does nothing.
 */
import { useId } from "react";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Held } from "../../gallery/Held.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { TextButtonExternal } from "../buttons/TextButtonExternal.tsx";
import { Tooltip } from "../feedback/Tooltip.tsx";
import { ClockIcon } from "../icons/icons.tsx";
import { AdvancedToggle } from "./AdvancedToggle.tsx";
import { BasicInput } from "./BasicInput.tsx";
import { BrowseInput } from "./BrowseInput.tsx";
import { Checkbox } from "./Checkbox.tsx";
import { CopyInput } from "./CopyInput.tsx";
import { IconCheckbox } from "./IconCheckbox.tsx";
import { InputPasswordToggle } from "./InputPasswordToggle.tsx";
import { InputSearch } from "./InputSearch.tsx";
import { RadioBlock } from "./RadioBlock.tsx";
import { RadioButton } from "./RadioButton.tsx";
import { Switch } from "./Switch.tsx";
import { TextArea } from "./TextArea.tsx";

/**
 * The order of the keys is the order on screen. The last option is disabled but has a container,
 * so `RadioBlock` keeps it reachable with the Tab key, while the arrow keys skip it.
 */
const flows = {
  "create-site/new-site": { label: "Create a new site", content: "Start from scratch with your own settings." },
  "create-site/from-blueprint": {
    label: "Create from a Blueprint",
    content: (
      <>
        Start from a site that you saved before.{" "}
        <TextButtonExternal inline href="https://example.com/help">
          Learn more
        </TextButtonExternal>
      </>
    ),
  },
  "create-site/from-backup": {
    label: "Create from backup",
    content: "Needs a storage provider.",
    disabled: true,
    container: (
      <Tooltip
        offset={[0, 12]}
        content={
          <>
            You don’t have a cloud storage provider connected to your account yet.{" "}
            <TextButton inline>Manage providers</TextButton>
          </>
        }
      />
    ),
  },
};

/**
 * A component of its own, so that `useId` is called while a component renders and not in a plain
 * `render` function.
 */
function RadioButtons() {
  // Browsers treat radio buttons with the same name as one group. A fixed name would tie two
  // copies of this example together.
  const name = useId();
  return (
    <Held start="allFiles">
      {(value, change) => (
        <div style={{ display: "grid", gap: 8 }}>
          {Object.entries({ allFiles: "All files", selectFiles: "Select files" }).map(([key, label]) => (
            <RadioButton key={key} name={name} value={key} checked={value === key} onChange={change}>
              {label}
            </RadioButton>
          ))}
          <RadioButton name={name} value="none" checked={false} onChange={change} disabled>
            No files
          </RadioButton>
        </div>
      )}
    </Held>
  );
}

export const examples: GalleryExample[] = [
  {
    name: "BasicInput",
    width: 208,
    render: () => <BasicInput label="Orvel site domain" defaultValue="my-site.local" />,
  },
  {
    name: "BasicInput: empty",
    width: 208,
    render: () => <BasicInput label="Site name" hideLabel placeholder="Enter site name" />,
  },
  {
    name: "BasicInput: invalid",
    width: 208,
    // `invalid` is not set, so `FormRow` derives it from `invalidText`. The error then takes the
    // place of the help text, and "Must be unique." is not rendered.
    render: () => (
      <BasicInput
        label="Orvel site domain"
        defaultValue="my site.local"
        helpText="Must be unique."
        invalidText="Please enter a valid domain."
      />
    ),
  },
  {
    name: "BasicInput: disabled",
    width: 208,
    render: () => <BasicInput label="Orvel site domain" defaultValue="my-site.local" disabled />,
  },
  {
    name: "BasicInput: with explanation",
    width: 400,
    render: () => (
      <BasicInput
        label="File exclusion filter"
        defaultValue="*.zip, *.tar.gz, *.bz2, *.tgz"
        helpText={
          <>
            Add file extensions and names to exclude files from this export. You can use wildcards to exclude file
            extensions such as <code>*.zip</code>. Separate each exclusion with a comma.
          </>
        }
      />
    ),
  },
  {
    name: "BasicInput: button inside",
    width: 240,
    // Without a visible label, the `aria-label` names the field. `BasicInput` passes it on to the
    // input element.
    render: () => <BasicInput aria-label="Group name" defaultValue="Clients" end={<TextButton>Save</TextButton>} />,
  },
  {
    name: "BasicInput: large",
    width: 320,
    render: () => <BasicInput label="WordPress username" size="large" defaultValue="mara" />,
  },
  {
    name: "BasicInput: big",
    width: 480,
    render: () => <BasicInput label="Orvel site name" hideLabel size="big" defaultValue="Northwind Bakery" />,
  },
  {
    name: "BrowseInput",
    width: 320,
    // `BrowseInput` reports a typed path and a picked folder alike as a plain string, so `change`
    // can be passed on as it is.
    render: () => (
      <Held start="~/Orvel Sites/my-site">
        {(value, change) => <BrowseInput label="Orvel site path" value={value} onChange={change} />}
      </Held>
    ),
  },
  { name: "InputSearch", width: 208, render: () => <InputSearch aria-label="Search backups" /> },
  {
    name: "InputPasswordToggle",
    width: 208,
    // Whether the password is shown is state of the component itself, so the button works here
    // without a `Held`.
    render: () => <InputPasswordToggle label="WordPress password" defaultValue="correct horse" />,
  },
  {
    name: "InputPasswordToggle: invalid",
    width: 208,
    render: () => (
      <InputPasswordToggle label="Confirm password" defaultValue="horse" invalidText="Passwords do not match" />
    ),
  },
  {
    name: "CopyInput",
    width: 240,
    // The hints serve as help text and as error text. "spring" has 6 characters, so they start as
    // help. At 4 characters `invalid` becomes true, and the same list is shown as the problem.
    // Unlike `BrowseInput`, this field passes on the change event, so the text has to be read from
    // its target.
    render: () => (
      <Held start="spring">
        {(value, change) => (
          <CopyInput
            label="Password"
            value={value}
            invalid={value.length < 5}
            hintList={["Between 5 - 20 characters", "Allowed special characters: @, #, $, %, !, &, or *"]}
            onChange={(event) => change(event.target.value)}
          />
        )}
      </Held>
    ),
  },
  {
    name: "CopyInput: disabled",
    width: 240,
    // React accepts a `value` without an `onChange` here because the field is disabled. The copy
    // button takes its text from `value` and is not disabled along with the field.
    render: () => <CopyInput label="Username" value="mara" disabled />,
  },
  {
    name: "TextArea",
    width: 320,
    render: () => <TextArea label="Description" placeholder="Add a description for this snapshot..." maxlength={255} />,
  },
  {
    name: "TextArea: disabled",
    width: 320,
    render: () => <TextArea label="Description" defaultValue="Before the spring menu" disabled />,
  },
  {
    name: "Switch",
    // `start` without a value means true in JSX. The type argument lets the held value become
    // false later.
    render: () => (
      <Held<boolean> start>
        {(value, change) => <Switch aria-label="One-click admin" checked={value} onChange={change} />}
      </Held>
    ),
  },
  {
    name: "Switch: disabled",
    render: () => <Switch aria-label="One-click admin" checked onChange={() => {}} disabled />,
  },
  {
    name: "Checkbox",
    render: () => (
      <Held<boolean> start>
        {(value, change) => (
          <Checkbox checked={value} onChange={change}>
            Move site files to trash
          </Checkbox>
        )}
      </Held>
    ),
  },
  {
    name: "Checkbox: mixed",
    // The value starts as "mixed" but `Checkbox` reports booleans, so the type argument has to
    // name both. The first click gives true, and later ones switch between false and true without
    // returning to "mixed".
    render: () => (
      <Held<boolean | "mixed"> start="mixed">
        {(value, change) => (
          <Checkbox checked={value} onChange={change}>
            wp-content
          </Checkbox>
        )}
      </Held>
    ),
  },
  {
    name: "Checkbox: disabled",
    render: () => (
      <Checkbox checked onChange={() => {}} disabled>
        Database
      </Checkbox>
    ),
  },
  { name: "RadioButton", render: () => <RadioButtons /> },
  {
    name: "RadioBlock: vertical",
    width: 400,
    // `RadioBlock` keeps the chosen key itself, so it responds to clicks although `onChange` does
    // nothing here. Two of the three options are enabled: on the second, the down arrow gives (1 +
    // 1) % 2 = 0 and returns to the first.
    render: () => (
      <RadioBlock
        aria-label="How to create the site"
        direction="vertical"
        options={flows}
        default="create-site/new-site"
        onChange={() => {}}
      />
    ),
  },
  {
    name: "RadioBlock: full width",
    width: 480,
    render: () => (
      <RadioBlock
        aria-label="Environment"
        fullWidth
        options={{ preferred: { label: "Preferred" }, custom: { label: "Custom" } }}
        default="custom"
        onChange={() => {}}
      />
    ),
  },
  {
    name: "RadioBlock: nothing chosen",
    width: 320,
    // Without a `default`, no option is ticked. The Tab key still reaches "Shop", because the
    // first enabled option is the fallback. The options have no label, so their content names
    // them.
    render: () => (
      <RadioBlock
        aria-label="Blueprint"
        direction="vertical"
        options={{ Shop: { content: "Shop" }, Magazine: { content: "Magazine" } }}
        onChange={() => {}}
      />
    ),
  },
  {
    name: "IconCheckbox",
    // The button works out the next value from `checked`: at false, a click calls `change(true)`.
    // Without the new value coming back in, each click would report true again.
    render: () => (
      <Held start={false}>
        {(value, change) => (
          <IconCheckbox icon={<ClockIcon />} aria-label="Sort by last start" checked={value} onChange={change} />
        )}
      </Held>
    ),
  },
  {
    name: "IconCheckbox: ticked",
    render: () => <IconCheckbox icon={<ClockIcon />} aria-label="Sort by last start" checked onChange={() => {}} />,
  },
  {
    name: "AdvancedToggle",
    width: 320,
    // The field is rendered even while the section is closed, because the `details` element only
    // hides it.
    render: () => (
      <AdvancedToggle>
        <BasicInput label="Orvel site domain" defaultValue="my-site.local" />
      </AdvancedToggle>
    ),
  },
];

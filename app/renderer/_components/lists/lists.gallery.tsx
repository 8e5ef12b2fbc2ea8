/*
 * Supplies the gallery's examples for the list components: tables of labels and controls,
 * accordion items and virtual tables. The exported array pairs a name, and often a width, with a
 * render function. Simple examples pass fixed values and a callback that does nothing, while
 * others hold state so that they react to the user. The two virtual tables keep state in different
 * ways: BackupTable stores the chosen id beside data that stays unchanged, and FileTable lets the
 * table write into its row objects.
 */
import { useId, useState } from "react";
import type { GalleryExample } from "../../gallery/GalleryExample.ts";
import { Held } from "../../gallery/Held.tsx";
import { TextButton } from "../buttons/TextButton.tsx";
import { ThreeDotButton } from "../buttons/ThreeDotButton.tsx";
import { Tooltip } from "../feedback/Tooltip.tsx";
import { CircleInfoIcon } from "../icons/icons.tsx";
import { DropboxLogo, GoogleDriveLogo } from "../icons/ProviderLogo.tsx";
import { Checkbox } from "../inputs/Checkbox.tsx";
import { RadioButton } from "../inputs/RadioButton.tsx";
import { Switch } from "../inputs/Switch.tsx";
import { TarnSelect } from "../menus/TarnSelect.tsx";
import { TextBase } from "../text/TextBase.tsx";
import { AccordionItem } from "./AccordionItem.tsx";
import { TableList } from "./TableList.tsx";
import { TableListRow } from "./TableListRow.tsx";
import { VirtualTable } from "./VirtualTable.tsx";

/**
 * Stands in for change handlers in examples with fixed values, where a click is meant to have no
 * effect on the props.
 */
const nothing = () => {};

/**
 * Held supplies the opened state, which starts as true, together with its setter. The toggle
 * callback gets no new value here, so it inverts the one from the current render.
 */
const AccordionExample = ({ clickArea }: { clickArea: "caret" | "header" }) => (
  <Held start={true}>
    {(opened, setOpened) => (
      <AccordionItem header="Clients" clickArea={clickArea} opened={opened} onToggle={() => setOpened(!opened)}>
        <TextButton>Northwind Bakery</TextButton>
      </AccordionItem>
    )}
  </Held>
);

/**
 * Built once for the module, so the array and its rows stay the same objects across renders. Index
 * 0 gives "Site 1" with Dropbox and an empty note; index 1 gives "Site 2" with Google Drive and a
 * long note. Every third row has the first logo and every fourth has no note, so both cases turn
 * up near the top.
 */
const backups = Array.from({ length: 10_000 }, (_, index) => ({
  id: `backup-${index}`,
  provider: index % 3 === 0 ? "dropbox" : "googleDrive",
  site: `Site ${index + 1}`,
  note: index % 4 === 0 ? "" : `Before change ${index + 1} of the menu that the bakery has for spring and early summer`,
}));

/**
 * A click on a row and a change of its radio button both end in setChosen. That renders the table
 * again with a new cellRenderer that sees the new id, which is how the old radio button loses its
 * check and the new one gains it.
 */
function BackupTable() {
  // The radio buttons share this name as one group. A generated id keeps them apart from the radio
  // buttons of another table on the same page.
  const group = useId();
  // Starts with the second row, because the ids count from 0: "backup-1" belongs to "Site 2".
  const [chosen, setChosen] = useState("backup-1");
  // The fixed height gives the table an area to scroll in. At 80 pixels a row, no more than five
  // full rows fit into 400.
  return (
    <div style={{ height: 400 }}>
      <VirtualTable
        aria-label="Backups"
        data={backups}
        rowKey="id"
        rowHeight={80}
        headers={[
          { key: "choice", width: 32 },
          { key: "provider", width: 136 },
          { key: "site", title: "Site", width: 160 },
          { key: "note", title: "Backup description" },
          { key: "actions", width: 44 },
        ]}
        onRowClick={(backup) => setChosen(backup.id)}
        cellRenderer={(key, backup) => {
          // The renderer can be called without a row. Null counts as empty in VirtualTableCell,
          // which then shows the cell's own content instead.
          if (!backup) return null;
          switch (key) {
            case "choice":
              return (
                <RadioButton
                  name={group}
                  value={backup.id}
                  checked={backup.id === chosen}
                  aria-label={backup.site}
                  onChange={setChosen}
                />
              );
            case "provider":
              return backup.provider === "dropbox" ? <DropboxLogo /> : <GoogleDriveLogo />;
            // The second line derives a domain from the name: "Site 12" becomes "site-12.local".
            // Replacing just the first space is enough, since these names contain one.
            case "site":
              return (
                <div>
                  <p>{backup.site}</p>
                  <TextBase size="small" dimmed>
                    {backup.site.toLowerCase().replace(" ", "-")}.local
                  </TextBase>
                </div>
              );
            // The fallback has to be chosen here, because VirtualTableCell treats undefined, null
            // and false as empty, but not an empty string. "Site 1" and "Site 5" show it.
            case "note":
              return backup.note || "No description";
            default:
              // For a key without a case this gives false, so the cell would show the row's own
              // value under that key.
              return key === "actions" && <ThreeDotButton aria-label={`Actions for ${backup.site}`} />;
          }
        }}
      />
    </div>
  );
}

const files = ["index.php", "wp-config.php", "wp-content/", "wp-content/themes/"];

/**
 * Shows edits that the table makes itself. The cell renderer draws only the checkbox; for the path
 * it returns false, so the cell falls back to the row's own path.
 */
function FileTable() {
  // The rows are kept in state because a change is assigned into the row object itself. Rows built
  // anew on each render would lose the user's checks.
  const [rows] = useState(() => files.map((path) => ({ path, isSelected: path !== "wp-config.php" })));
  // Holds the last change as text, for example "index.php: false" after that file is unchecked.
  // Setting it also causes the render that shows the new check and colour, since writing into a
  // row object causes none.
  const [changed, setChanged] = useState<string>();
  return (
    <div style={{ height: 200 }}>
      <VirtualTable
        aria-label={`Files, ${changed ?? "none"} changed`}
        data={rows}
        rowKey="path"
        rowHeight={32}
        headers={[
          { key: "isSelected", width: 28 },
          { key: "path", title: "Filename" },
        ]}
        onChangeRowData={({ rowData }) => setChanged(`${rowData.path}: ${rowData.isSelected}`)}
        cellRenderer={(key, file, _isHeader, change) =>
          file &&
          key === "isSelected" && <Checkbox aria-label={file.path} checked={file.isSelected} onChange={change} />
        }
        rowRenderer={(file, row) => (
          <div style={{ color: file.isSelected ? undefined : "var(--color-text-muted)" }}>{row}</div>
        )}
      />
    </div>
  );
}

/**
 * Examples with state are rendered as components of their own, so that their hooks belong to them
 * and not to whatever calls render.
 */
export const examples: GalleryExample[] = [
  {
    name: "TableList",
    width: 560,
    render: () => (
      <>
        <TableList>
          <TableListRow label="Site domain" selectable>
            northwind-bakery.local <TextButton>Change</TextButton>
          </TableListRow>
          <TableListRow label="SSL">
            northwind-bakery.local.crt <TextButton>Trust</TextButton>
            <Tooltip content="Trust this certificate to bypass your browser’s secure connection warning.">
              <CircleInfoIcon />
            </Tooltip>
          </TableListRow>
        </TableList>
        <TableList>
          <TableListRow label="PHP version">
            <TarnSelect
              quiet
              aria-label="PHP version"
              options={{ "8.2.29": "8.2.29", "8.1.33": "8.1.33" }}
              value="8.2.29"
              onChange={nothing}
            />
            <TextButton>Details</TextButton>
          </TableListRow>
          <TableListRow label="Xdebug">
            <Switch aria-label="Xdebug" checked={false} onChange={nothing} />
          </TableListRow>
          <TableListRow label="Multisite">No</TableListRow>
          <TableListRow label="Mailpit">
            <div>
              <TextButton>Open Mailpit</TextButton>
              <TextBase tag="p" size="small" dimmed>
                Outbound email from your Orvel site is intercepted by Mailpit.
              </TextBase>
            </div>
          </TableListRow>
          <TableListRow label="In the middle" alignMiddle>
            <div>
              <p>One line</p>
              <p>and another one</p>
            </div>
          </TableListRow>
        </TableList>
      </>
    ),
  },
  {
    name: "TableList: settings",
    width: 640,
    // The column is fixed at 208 pixels for the select, and nowrap asks for the hint below it on
    // one line instead of wrapped to that width.
    render: () => (
      <TableList kind="settings">
        <TableListRow label="Router mode">
          <div style={{ display: "grid", gridTemplateColumns: "208px", gap: 8, whiteSpace: "nowrap" }}>
            <TarnSelect
              aria-label="Router mode"
              options={{ domains: "Site domains", localhost: "localhost" }}
              value="domains"
              onChange={nothing}
            />
            <TextBase tag="p" size="small" dimmed>
              Site domains routing mode will use the Orvel site’s domain and allow HTTPS.
            </TextBase>
          </div>
        </TableListRow>
        <TableListRow label="Install Orvel CLI">
          <Switch aria-label="Install Orvel CLI" checked onChange={nothing} />
          <TextBase tag="p" size="small" dimmed>
            Install the <code>orvelwp</code> command so you can control Orvel sites from your terminal, e.g.{" "}
            <code>orvelwp start my-site</code>.
          </TextBase>
        </TableListRow>
      </TableList>
    ),
  },
  { name: "AccordionItem", width: 280, render: () => <AccordionExample clickArea="header" /> },
  { name: "AccordionItem: caret alone", width: 280, render: () => <AccordionExample clickArea="caret" /> },
  {
    name: "AccordionItem: closed, without a caret",
    width: 280,
    // Passes the same closed state whatever the user does, as the toggle callback changes nothing.
    render: () => (
      <AccordionItem header="Plugins & themes" opened={false} onToggle={nothing} hideCaret>
        Hidden
      </AccordionItem>
    ),
  },
  {
    name: "AccordionItem: no header",
    render: () => (
      <AccordionItem noHeader opened={false} onToggle={nothing}>
        The only group is a plain list.
      </AccordionItem>
    ),
  },
  { name: "VirtualTable", width: 720, render: () => <BackupTable /> },
  { name: "VirtualTable: small rows, changes", width: 400, render: () => <FileTable /> },
];

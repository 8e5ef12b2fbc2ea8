import { matchesAccelerator } from "../../../renderer/_components/menus/accelerator.ts";
import type { WireMenuItem } from "../../protocol.ts";

/** The id of the item that opens the developer tools. Other ids count from 0. */
export const INSPECT = -1;

const editingRoles = ["undo", "redo", "cut", "copy", "paste", "selectAll"] as const;
type EditingRole = (typeof editingRoles)[number];

export function isEditingRole(role: WireMenuItem["role"]): role is EditingRole {
  return editingRoles.includes(role as EditingRole);
}

/** Runs an editing command on the focused field or selection, like the shortcut would. */
export async function edit(role: EditingRole): Promise<void> {
  if (role === "paste") document.execCommand("insertText", false, await navigator.clipboard.readText());
  else document.execCommand(role);
}

/** Finds the item with this shortcut anywhere in the menus. Enabled items win over disabled ones. */
export function findByShortcut(items: readonly WireMenuItem[], event: KeyboardEvent): WireMenuItem | undefined {
  const found = items.flatMap((item) => {
    const nested = findByShortcut(item.submenu ?? [], event);
    if (nested) return [nested];
    return item.accelerator && matchesAccelerator(event, item.accelerator) ? [item] : [];
  });
  return found.find((item) => item.enabled !== false) ?? found[0];
}

const TEXT_FIELDS = "textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file], [type=color])";

/** Returns the menu for a right click here. It is empty if there is nothing to do. */
export function describeContextMenu(target: Element, options: { copy: boolean; inspect: boolean }): WireMenuItem[] {
  const field = target.closest<HTMLInputElement | HTMLTextAreaElement>(TEXT_FIELDS);
  const isEditable = field
    ? !field.readOnly && !field.disabled
    : target instanceof HTMLElement && target.isContentEditable;
  const isSelected = field?.type !== "password" && String(document.getSelection()) !== "";

  const items: WireMenuItem[] = [];
  if (options.copy && isEditable) items.push({ label: "Cut", role: "cut", enabled: isSelected });
  if (options.copy) items.push({ label: "Copy", role: "copy", enabled: isSelected });
  if (options.copy && isEditable) items.push({ label: "Paste", role: "paste" });
  if (options.inspect) items.push({ type: "separator" }, { label: "Inspect element", id: INSPECT });
  return items.some((item) => item.label && item.enabled !== false) ? items : [];
}

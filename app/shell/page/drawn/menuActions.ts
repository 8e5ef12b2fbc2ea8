import { matchesAccelerator } from "../../../renderer/_components/menus/accelerator.ts";
import type { WireMenuItem } from "../../protocol.ts";

/** The id of the item that opens the developer tools; others count from 0. */
export const INSPECT = -1;

const editingRoles = ["undo", "redo", "cut", "copy", "paste", "selectAll"] as const;
type EditingRole = (typeof editingRoles)[number];

export function isEditingRole(role: WireMenuItem["role"]): role is EditingRole {
  return editingRoles.includes(role as EditingRole);
}

/** Acts on the field or selection that has the focus, as the shortcut would. */
export async function edit(role: EditingRole): Promise<void> {
  if (role === "paste") document.execCommand("insertText", false, await navigator.clipboard.readText());
  else document.execCommand(role);
}

/** The item of this shortcut anywhere in the menus; an enabled one wins over a disabled one. */
export function findByShortcut(items: readonly WireMenuItem[], event: KeyboardEvent): WireMenuItem | undefined {
  const found = items.flatMap((item) => {
    const nested = findByShortcut(item.submenu ?? [], event);
    if (nested) return [nested];
    return item.accelerator && matchesAccelerator(event, item.accelerator) ? [item] : [];
  });
  return found.find((item) => item.enabled !== false) ?? found[0];
}

const TEXT_FIELDS = "textarea, input:not([type=checkbox], [type=radio], [type=range], [type=file], [type=color])";

/** What a right click offers here; empty where there is nothing to do. */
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

import type { WireMenuItem } from "./protocol.ts";
import type { MenuItem } from "./shell.ts";

type SystemRole = "close" | "minimize" | "quit";

/** Converts a menu for sending it to the page. `register` stores what an item does and returns its id. */
export function toWireMenu(
  items: readonly MenuItem[],
  performRole: (role: SystemRole) => void,
  register: (act: () => void) => number,
): WireMenuItem[] {
  // Add-ons leave items out by `condition && item`.
  return items.filter(Boolean).map((item) => {
    const { type, label, accelerator, enabled, checked, role, submenu } = item;
    const shown = { type, label, accelerator, enabled, checked };
    if (submenu) return { ...shown, submenu: toWireMenu(submenu, performRole, register) };
    if (isSystemRole(role)) return { ...shown, id: register(() => performRole(role)) };
    return { ...shown, role, id: item.click && register(() => item.click?.()) };
  });
}

function isSystemRole(role: MenuItem["role"]): role is SystemRole {
  return role === "close" || role === "minimize" || role === "quit";
}

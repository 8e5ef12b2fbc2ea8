interface Shortcut {
  ctrl: boolean;
  alt: boolean;
  shift: boolean;
  meta: boolean;
  key: string;
}

const modifiers: Record<string, "ctrl" | "alt" | "shift" | "meta" | "main"> = {
  commandorcontrol: "main",
  cmdorctrl: "main",
  control: "ctrl",
  ctrl: "ctrl",
  command: "meta",
  cmd: "meta",
  meta: "meta",
  super: "meta",
  alt: "alt",
  option: "alt",
  shift: "shift",
};

// Names in accelerators → `KeyboardEvent.key`, both in lower case.
const keyNames: Record<string, string> = {
  plus: "+",
  space: " ",
  esc: "escape",
  return: "enter",
  del: "delete",
  up: "arrowup",
  down: "arrowdown",
  left: "arrowleft",
  right: "arrowright",
};

export const isMac = navigator.platform.startsWith("Mac");

function parse(accelerator: string): Shortcut {
  const shortcut: Shortcut = { ctrl: false, alt: false, shift: false, meta: false, key: "" };
  for (const part of accelerator.toLowerCase().split("+")) {
    const modifier = modifiers[part];
    if (modifier === "main") shortcut[isMac ? "meta" : "ctrl"] = true;
    else if (modifier) shortcut[modifier] = true;
    else shortcut.key = keyNames[part] ?? part;
  }
  return shortcut;
}

/** Whether the key press matches the accelerator, for example `CmdOrCtrl+Shift+I`. */
export function matchesAccelerator(event: KeyboardEvent, accelerator: string): boolean {
  const shortcut = parse(accelerator);
  if (
    !shortcut.key ||
    event.ctrlKey !== shortcut.ctrl ||
    event.altKey !== shortcut.alt ||
    event.shiftKey !== shortcut.shift ||
    event.metaKey !== shortcut.meta
  ) {
    return false;
  }
  const key = event.key.toLowerCase();
  if (key === shortcut.key) return true;
  // Non-Latin keyboards, Shift and Option can turn the key into another character. Then compare its position instead.
  return !/^[a-z]$/.test(key) && [`Key${shortcut.key.toUpperCase()}`, `Digit${shortcut.key}`].includes(event.code);
}

/** Formats an accelerator as this operating system shows it in menus: `Ctrl+Shift+I`, or `⇧⌘I`. */
export function formatAccelerator(accelerator: string): string {
  const { ctrl, alt, shift, meta, key } = parse(accelerator);
  const arrows: Record<string, string> = {
    arrowup: "↑",
    arrowdown: "↓",
    arrowleft: "←",
    arrowright: "→",
    " ": "Space",
  };
  const name = arrows[key] ?? key.charAt(0).toUpperCase() + key.slice(1);
  return isMac
    ? `${ctrl ? "⌃" : ""}${alt ? "⌥" : ""}${shift ? "⇧" : ""}${meta ? "⌘" : ""}${name}`
    : [ctrl && "Ctrl", alt && "Alt", shift && "Shift", meta && "Super", name].filter(Boolean).join("+");
}

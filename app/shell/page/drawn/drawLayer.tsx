/*
 * Connects the main process with the menus and dialogs drawn in this page. Notices from the
 * connection update a shared LayerState, which LayerView renders, while each question opens a
 * dialog or popup through that state and its result goes back as the answer. Window listeners add
 * the page's own context menu and the shortcuts of the menu bar. Both end in the same choice:
 * editing commands run in the page, other items go to the main process by id. The pointer tracker
 * has to start before the shortcut listener is added.
 */
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import type { Rectangle } from "../../../renderer/_components/menus/placeMenu.ts";
import type { WireMenuItem } from "../../protocol.ts";
import type { LayerConnection } from "../LayerConnection.ts";
import { OpenDialog } from "./files/OpenDialog.tsx";
import { SaveDialog } from "./files/SaveDialog.tsx";
import { LayerState } from "./LayerState.ts";
import { LayerView } from "./LayerView.tsx";
import { describeContextMenu, edit, findByShortcut, INSPECT, isEditingRole } from "./menuActions.ts";
import { MessageBox } from "./MessageBox.tsx";

/**
 * Draws menus and dialogs for the main process in this page, in its own root at the top of the body. Call it once,
 * before the page draws itself.
 */
export function drawLayer(connection: LayerConnection): void {
  const state = new LayerState();
  // Registers its capture listeners on window first. The shortcut listener below calls
  // stopImmediatePropagation, which would hide those keys from a keydown listener added after it.
  const input = followInput();
  // Replaced by each contextMenu notice and read when a menu opens, so the latest options count.
  let contextMenu = { copy: false, inspect: false };

  connection.onNotices({
    menuBar: (items) => state.showMenuBar(items),
    contextMenu: (options) => {
      contextMenu = options;
    },
  });

  connection.answerQuestions({
    errorBox: async (withdrawn, title, content) => {
      const options = { type: "error" as const, title, message: content, buttons: ["Close"] };
      const closed = { response: 0, checkboxChecked: false };
      await state.ask(withdrawn, closed, (props) => <MessageBox {...props} options={options} />);
    },
    messageBox: (withdrawn, options) => {
      // Without a cancelId the response is 0, the index of the first button.
      const unanswered = { response: options.cancelId ?? 0, checkboxChecked: false };
      return state.ask(withdrawn, unanswered, (props) => <MessageBox {...props} options={options} />);
    },
    openDialog: async (withdrawn, options) => {
      const filePaths = await state.ask<string[] | null>(withdrawn, null, (props) => (
        <OpenDialog {...props} options={options} connection={connection} />
      ));
      // A null result means that nothing was chosen, and becomes canceled with an empty list, so
      // filePaths is an array in either case.
      return { canceled: filePaths === null, filePaths: filePaths ?? [] };
    },
    saveDialog: async (withdrawn, options) => {
      const filePath = await state.ask<string | null>(withdrawn, null, (props) => (
        <SaveDialog {...props} options={options} connection={connection} />
      ));
      return filePath === null ? { canceled: true } : { canceled: false, filePath };
    },
    // The defaults are read when the question arrives, and separately for x and y. A given 0 is
    // kept, since only undefined falls back to the pointer. openMenuAt is a const declared further
    // down, so this must not run before drawLayer has got past that line.
    popupMenu: async (withdrawn, items, { x = input.x, y = input.y }) => {
      if (state.isAsking || withdrawn.aborted) return null;
      const item = await openMenuAt(items, x, y, withdrawn);
      // The page runs the editing command itself, but the id is still returned to the main
      // process.
      if (isEditingRole(item?.role)) void edit(item.role);
      return item?.id ?? null;
    },
  });

  const openMenuAt = (items: WireMenuItem[], x: number, y: number, withdrawn?: AbortSignal) => {
    // A point is passed as a rectangle without width or height, because openPopup takes an anchor
    // rectangle.
    const anchor: Rectangle = { left: x, top: y, right: x, bottom: y };
    // Null when the point is in no dialog, or outside the viewport, where elementFromPoint finds
    // nothing.
    const host = document.elementFromPoint(x, y)?.closest("dialog") ?? null;
    return state.openPopup({ items, anchor, host, start: input.isKeyboard ? "first" : "none" }, withdrawn);
  };

  const chooseMenu = (item: WireMenuItem) => {
    // An item with neither an editing role nor an id does nothing.
    if (isEditingRole(item.role)) void edit(item.role);
    else if (item.id !== undefined) void connection.call("clickMenu", item.id);
  };

  // Runs in the capture phase, so the browser's menu stays away even if an element stops the event
  // on its way. The next listener runs in the bubble phase, after the elements had their chance to
  // open a menu.
  window.addEventListener("contextmenu", (event) => event.preventDefault(), true);
  window.addEventListener("contextmenu", (event) => {
    // The clicked element may have opened its own menu.
    if (document.querySelector("[role=menu]:popover-open") || !(event.target instanceof Element)) return;
    const { clientX: x, clientY: y } = event;
    const items = describeContextMenu(event.target, contextMenu);
    if (items.length === 0) return;
    void openMenuAt(items, x, y).then((item) => {
      // INSPECT is an id of this page's own menu, so it is handled before chooseMenu could send it
      // as a clickMenu.
      if (item?.id === INSPECT) return connection.call("inspect", x, y);
      if (item) chooseMenu(item);
      return undefined;
    });
  });

  window.addEventListener(
    "keydown",
    (event) => {
      const item = findByShortcut(state.getPicture().menuBar ?? [], event);
      // The browser handles the shortcuts of editing commands itself.
      if (!item || isEditingRole(item.role)) return;
      // Always keep the key from the browser, which would open or close its own windows with it.
      event.preventDefault();
      event.stopImmediatePropagation();
      const isInMenu = event.target instanceof Element && event.target.closest("[role=menu]") !== null;
      // The key is swallowed in any case, but held keys, open menus, open dialogs and disabled
      // items don't trigger the command. A missing enabled counts as enabled.
      if (!event.repeat && !isInMenu && !state.isAsking && item.enabled !== false) chooseMenu(item);
    },
    true,
  );

  const place = document.createElement("div");
  // The element makes no box of its own, so what is drawn in it is laid out as if it were directly
  // in the body.
  place.style.display = "contents";
  document.body.prepend(place);
  // Render synchronously, so that the page below the menu bar doesn't move when the bar appears.
  const root = createRoot(place);
  flushSync(() => root.render(<LayerView state={state} onChooseMenu={chooseMenu} />));
}

/** Tracks where the pointer is, and whether the keyboard was used last. */
function followInput(): { x: number; y: number; isKeyboard: boolean } {
  // The listeners change this one object in place, so read its fields when they are needed instead
  // of copying them early. Until the first pointer event the position is 0, 0.
  const input = { x: 0, y: 0, isKeyboard: false };
  const follow = (event: MouseEvent) => {
    input.x = event.clientX;
    input.y = event.clientY;
  };
  window.addEventListener("pointermove", follow, true);
  window.addEventListener("contextmenu", follow, true);
  window.addEventListener(
    "pointerdown",
    (event) => {
      follow(event);
      // Only a press ends keyboard mode. Moving the pointer updates the position but leaves
      // isKeyboard as it is.
      input.isKeyboard = false;
    },
    true,
  );
  window.addEventListener("keydown", () => (input.isKeyboard = true), true);
  return input;
}

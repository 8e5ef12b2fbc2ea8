/*
 * Draws the current picture of `LayerState` and renders again whenever the state replaces it.
 * Answers don't pass through here: the dialogs and the popup carry their own callbacks from the
 * state, and only choices in the menu bar go to `onChooseMenu`.
 */
import { Fragment, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { MenuList } from "../../../renderer/_components/menus/MenuList.tsx";
import type { WireMenuItem } from "../../protocol.ts";
import type { LayerState } from "./LayerState.ts";
import { MenuBar } from "./MenuBar.tsx";

interface LayerViewProps {
  state: LayerState;
  onChooseMenu: (item: WireMenuItem) => void;
}

export function LayerView({ state, onChooseMenu }: LayerViewProps) {
  const { menuBar, questions, popup } = useSyncExternalStore(state.subscribe, state.getPicture);
  // The oldest open question wins. Answered ones are drawn beside it until they have faded out,
  // and later open ones wait undrawn.
  const asked = questions.find((question) => question.isOpen);
  const menu = popup && (
    <MenuList
      key={popup.id}
      items={popup.items}
      isOpen={popup.isOpen}
      anchor={popup.anchor}
      start={popup.start}
      onClose={popup.close}
    />
  );

  return (
    <>
      {menuBar && <MenuBar items={menuBar} onChoose={onChooseMenu} />}
      {questions
        .filter((question) => question === asked || !question.isOpen)
        .map((question) => (
          <Fragment key={question.id}>{question.draw(question.isOpen)}</Fragment>
        ))}
      {popup?.host ? createPortal(menu, popup.host) : menu}
    </>
  );
}

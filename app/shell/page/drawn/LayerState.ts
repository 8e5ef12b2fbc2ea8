import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import type { Rectangle } from "../../../renderer/_components/menus/placeMenu.ts";
import type { WireMenuItem } from "../../protocol.ts";

/** The props of every dialog. When `isOpen` becomes false, the dialog fades out and then calls `onGone`. */
export interface DialogProps<T> {
  isOpen: boolean;
  onAnswer: (value: T) => void;
  onGone?: () => void;
}

interface Question {
  id: number;
  isOpen: boolean;
  draw: (isOpen: boolean) => ReactNode;
}

export interface Popup {
  id: number;
  items: readonly WireMenuItem[];
  anchor: Rectangle;
  start: "none" | "first";
  /** An open modal dialog makes everything outside it inert, so its menus must be drawn inside it. */
  host: Element | null;
  isOpen: boolean;
  close: (item: WireMenuItem | null) => void;
}

interface Picture {
  /** Null until the main process sends a menu bar. */
  menuBar: readonly WireMenuItem[] | null;
  /** Answered questions stay until they have faded out. Of the open ones, only the first is shown. */
  questions: readonly Question[];
  popup: Popup | null;
}

/** The state of everything that the layer draws. */
export class LayerState {
  #picture: Picture = { menuBar: null, questions: [], popup: null };
  #lastId = 0;
  readonly #listeners = new Set<() => void>();

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  readonly getPicture = () => this.#picture;

  get isAsking(): boolean {
    return this.#picture.questions.some((question) => question.isOpen);
  }

  showMenuBar(menuBar: readonly WireMenuItem[]): void {
    this.#change({ menuBar });
  }

  /** Queues a dialog, shows it when it is its turn, and returns the answer. */
  ask<T>(withdrawn: AbortSignal, whenWithdrawn: T, draw: (props: DialogProps<T>) => ReactNode): Promise<T> {
    if (withdrawn.aborted) return Promise.resolve(whenWithdrawn);
    const { promise, resolve } = Promise.withResolvers<T>();
    const id = ++this.#lastId;
    const onGone = () => this.#change({ questions: this.#picture.questions.filter((question) => question.id !== id) });
    const onAnswer = (value: T) => {
      const { questions } = this.#picture;
      if (questions.find((question) => question.isOpen)?.id !== id) onGone();
      else {
        this.#change({
          questions: questions.map((question) => (question.id === id ? { ...question, isOpen: false } : question)),
        });
      }
      resolve(value);
    };
    withdrawn.addEventListener("abort", () => onAnswer(whenWithdrawn), { once: true });

    this.#picture.popup?.close(null);
    const question = { id, isOpen: true, draw: (isOpen: boolean) => draw({ isOpen, onAnswer, onGone }) };
    this.#change({ questions: [...this.#picture.questions, question] });
    return promise;
  }

  /** Opens a menu and closes any other. Returns the chosen item once the focus is back where it was. */
  openPopup(
    popup: Pick<Popup, "items" | "anchor" | "start" | "host">,
    withdrawn?: AbortSignal,
  ): Promise<WireMenuItem | null> {
    this.#picture.popup?.close(null);
    const { promise, resolve } = Promise.withResolvers<WireMenuItem | null>();
    const id = ++this.#lastId;
    const close = (item: WireMenuItem | null) => {
      const current = this.#picture.popup;
      if (current?.id === id && current.isOpen) {
        flushSync(() => this.#change({ popup: { ...current, isOpen: false } }));
      }
      resolve(item);
    };
    withdrawn?.addEventListener("abort", () => close(null), { once: true });
    this.#change({ popup: { ...popup, id, isOpen: true, close } });
    return promise;
  }

  #change(change: Partial<Picture>): void {
    this.#picture = { ...this.#picture, ...change };
    for (const listener of this.#listeners) listener();
  }
}

import type { Answer, FromPage, LayerQuestions, PageQuestions, ToPage } from "../protocol.ts";

type All = LayerQuestions & PageQuestions;

interface Question {
  message: Extract<ToPage, { type: "ask" }>;
  isDialog: boolean;
  isSent: boolean;
  settle(answer: Answer | null): void;
}

const dialogs: readonly (keyof All)[] = ["errorBox", "messageBox", "openDialog", "saveDialog"];

/** Questions to a window's pages. Dialogs are shown one after the other, everything else at once. */
export class Questions {
  readonly #send: (message: ToPage) => void;
  #open: Question[] = [];
  #lastId = 0;

  constructor(send: (message: ToPage) => void) {
    this.#send = send;
  }

  /** Returns undefined if the question was withdrawn or its window closed. */
  ask<Name extends keyof All>(
    name: Name,
    args: Parameters<All[Name]>,
    withdrawn?: AbortSignal,
  ): Promise<ReturnType<All[Name]> | undefined> {
    const { promise, resolve, reject } = Promise.withResolvers<ReturnType<All[Name]> | undefined>();
    const id = ++this.#lastId;
    const question: Question = {
      message: { type: "ask", id, name, args },
      isDialog: dialogs.includes(name),
      isSent: false,
      settle: (answer) => {
        if (answer && "error" in answer) reject(new Error(answer.error.message));
        else resolve(answer?.value as ReturnType<All[Name]> | undefined);
      },
    };
    this.#open.push(question);
    this.#sendNext();
    withdrawn?.addEventListener("abort", () => {
      if (question.isSent) this.#send({ type: "withdraw", id });
      this.#settle(id, null);
    });
    return promise;
  }

  answer(message: Extract<FromPage, { type: "answer" }>): void {
    this.#settle(message.id, message);
  }

  /** Sends the current dialog to a new page, which doesn't know it. Menus and the like end with the old page. */
  moveTo(send: (message: ToPage) => void): void {
    for (const question of this.#open) {
      if (!question.isDialog) this.#settle(question.message.id, null);
      else if (question.isSent) send(question.message);
    }
  }

  isFileDialogOpen(): boolean {
    return this.#open.some(({ isSent, message }) => isSent && /^(open|save)Dialog$/.test(message.name));
  }

  get isEmpty(): boolean {
    return this.#open.length === 0;
  }

  end(): void {
    for (const question of this.#open.splice(0)) question.settle(null);
  }

  #settle(id: number, answer: Answer | null): void {
    const question = this.#open.find(({ message }) => message.id === id);
    if (!question) return;
    this.#open = this.#open.filter((other) => other !== question);
    question.settle(answer);
    this.#sendNext();
  }

  #sendNext(): void {
    const dialog = this.#open.find(({ isDialog }) => isDialog);
    for (const question of this.#open) {
      if (question.isSent || (question.isDialog && question !== dialog)) continue;
      question.isSent = true;
      this.#send(question.message);
    }
  }
}

import { hasCode } from "../../shared/helpers/hasCode.ts";
import type { Answer, FromPage, LayerCalls, PageCalls, SyncAnswer, SyncRequest } from "../protocol.ts";
import type { SenderEvent, ShellDesktop } from "../shell.ts";
import type { AppWindow } from "./AppWindow.ts";
import type { Dialogs } from "./Dialogs.ts";
import { describeFailure, rethrowAsync } from "./failures.ts";
import { createFolder, listFolder } from "./folders.ts";
import type { Menus } from "./Menus.ts";
import type { Messages } from "./Messages.ts";
import type { Notifier } from "./notifications.ts";
import type { Page } from "./Page.ts";
import type { RemoteObjects } from "./RemoteObjects.ts";
import type { Theme } from "./Theme.ts";

interface Collaborators {
  messages: Messages;
  remote: RemoteObjects;
  menus: Menus;
  dialogs: Dialogs;
  desktop: ShellDesktop;
  notifier: Notifier;
  theme: Theme;
  copyText: (text: string) => Promise<void>;
  quit: () => void;
}

type Calls = LayerCalls & PageCalls;
type CallHandlers = {
  [Name in keyof Calls]: (
    window: AppWindow,
    ...args: Parameters<Calls[Name]>
  ) => ReturnType<Calls[Name]> | Promise<ReturnType<Calls[Name]>>;
};

/** Handles the messages and requests of pages. */
export class PageRequests {
  readonly #collaborators: Collaborators;
  readonly #calls: CallHandlers;

  constructor(collaborators: Collaborators) {
    this.#collaborators = collaborators;
    const { remote, menus, dialogs, desktop, notifier, theme, copyText, quit } = collaborators;
    this.#calls = {
      clickMenu: (_window, id) => menus.clickApplicationMenu(id),
      inspect: (window, x, y) => window.openDevTools({ x, y }),
      listFolder: (window, path, withHidden) => {
        requireFileDialog(window);
        return listFolder(path, withHidden);
      },
      createFolder: (window, parent, name) => {
        requireFileDialog(window);
        return createFolder(parent, name);
      },
      pageState: (window, state) => {
        theme.report(state.prefersDark);
        window.report(state);
      },
      pressShortcut: (_window, accelerator) => menus.pressShortcut(accelerator),
      openDialog: (window, options) => dialogs.showOpenDialog(window, options),
      saveDialog: (window, options) => dialogs.showSaveDialog(window, options),
      errorBox: (_window, title, content) => dialogs.showErrorBox(title, content),
      notify: (_window, options) => notifier.show(options),
      openPath: (_window, path) =>
        desktop.openPath(path).catch((error: unknown) => {
          const reason = hasCode(error, "ENOENT")
            ? "There is nothing at this place any more."
            : describeFailure(error).message;
          dialogs.showErrorBox("Uh-oh! This could not be opened.", `${path}\n\n${reason}`);
        }),
      showItemInFolder: (_window, path) => desktop.showItemInFolder(path),
      copyText: (_window, text) => copyText(text),
      windowAction: (window, action) => {
        if (action === "quit") quit();
        else if (action === "close" || action === "minimize") window[action]();
        else window.setMaximized(action === "maximize");
      },
      callRemote: (_window, object, member, args) => remote.run(object, member, args),
      getFilePath: (window, key) => window.getFilePath(`desktopShellFiles.get(${Number(key)})`),
    };
  }

  receive(window: AppWindow, page: Page, message: FromPage): void {
    switch (message.type) {
      case "send":
        try {
          this.#collaborators.messages.raise(message.channel, createEvent(window, page), message.args);
        } catch (error) {
          rethrowAsync(error);
        }
        break;
      case "invoke": {
        const { id, channel, args } = message;
        reply(page, id, () => this.#collaborators.messages.answer(channel, createEvent(window, page), args));
        break;
      }
      case "call":
        reply(page, message.id, () => this.#call(window, message.name, message.args));
        break;
      case "answer":
        window.questions.answer(message);
        break;
      default:
        message satisfies never;
    }
  }

  answerNow(window: AppWindow, page: Page, ask: SyncRequest["ask"]): SyncAnswer {
    const { messages, remote } = this.#collaborators;
    try {
      if (ask.type === "send") {
        const event = createEvent(window, page);
        if (!messages.raise(ask.channel, event, ask.args)) throw new Error(`Nothing answers ${ask.channel}.`);
        return { value: event.returnValue };
      }
      if (ask.type === "read") {
        const value = remote.read(ask.object, ask.member);
        return typeof value === "function" ? { isMethod: true } : { value };
      }
      const result = remote.run(ask.object, ask.member, ask.args);
      if (!(result instanceof Promise)) return { value: result };
      reply(page, ask.id, () => result);
      return { isPromise: true };
    } catch (error) {
      return { error: describeFailure(error) };
    }
  }

  #call(window: AppWindow, name: keyof Calls, args: unknown[]): unknown {
    if (!Object.hasOwn(this.#calls, name)) throw new Error(`There is no call ${name}.`);
    const handler = this.#calls[name] as (window: AppWindow, ...args: unknown[]) => unknown;
    return handler(window, ...args);
  }
}

function createEvent(window: AppWindow, page: Page): SenderEvent {
  return {
    window,
    reply: (channel, ...args) => page.send({ type: "event", channel, args }),
    returnValue: undefined,
  };
}

/** If the page is gone by then, the answer is dropped. */
function reply(page: Page, id: number, find: () => unknown): void {
  const answer = async (): Promise<Answer> => ({ value: await find() });
  answer()
    .then((found) => page.send({ type: "answer", id, ...found }))
    .catch((error: unknown) => page.send({ type: "answer", id, error: describeFailure(error) }));
}

/** Pages may list and create folders only while a file dialog is open. */
function requireFileDialog(window: AppWindow): void {
  if (!window.questions.isFileDialogOpen()) throw new Error("No file dialog is open.");
}

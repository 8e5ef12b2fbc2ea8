import type { FileDialogOptions, MenuItem, MessageBoxOptions } from "./shell.ts";

/**
 * The messages between a page and the main process, sent as JSON over the page's socket. `call` goes from the page to
 * the main process, `ask` from the main process to the page. The answer to either has the same id.
 */
export type FromPage =
  | { type: "send"; channel: string; args: unknown[] }
  | { type: "invoke"; id: number; channel: string; args: unknown[] }
  | { type: "call"; id: number; name: keyof LayerCalls | keyof PageCalls; args: unknown[] }
  | ({ type: "answer"; id: number } & Answer);

export type ToPage =
  | { type: "event"; channel: string; args: unknown[] }
  | { type: "ask"; id: number; name: keyof LayerQuestions | keyof PageQuestions; args: unknown[] }
  /** Takes a question back, for example because another menu opens. */
  | { type: "withdraw"; id: number }
  | { type: "notice"; name: keyof LayerNotices | keyof PageNotices; args: unknown[] }
  | ({ type: "answer"; id: number } & Answer);

/** The main process closes the connection if a message is longer. People may push or pull any number of chosen files. */
export const maxMessageBytes = 64 * 1024 * 1024;

export type Answer = { value: unknown } | { error: Failure };

export interface Failure {
  message: string;
  stack?: string;
  /** For example `ENOENT`. */
  code?: string;
}

/** Questions for which the page draws a dialog or menu. */
export interface LayerQuestions {
  errorBox(title: string, content: string): void;
  messageBox(options: MessageBoxOptions): { response: number; checkboxChecked: boolean };
  openDialog(options: FileDialogOptions): { canceled: boolean; filePaths: string[] };
  saveDialog(options: FileDialogOptions): { canceled: boolean; filePath?: string };
  /** Returns the id of the chosen item, or null. Without a position, the menu opens at the pointer. */
  popupMenu(items: WireMenuItem[], at: { x?: number; y?: number }): number | null;
}

/** What the main process tells the page to draw from now on. */
export interface LayerNotices {
  menuBar(items: WireMenuItem[]): void;
  contextMenu(options: { copy: boolean; inspect: boolean }): void;
}

/** Calls from the drawn menus and dialogs to the main process. */
export interface LayerCalls {
  /** The user chose the application menu's item with this id. */
  clickMenu(id: number): void;
  /** Works only while a file dialog is open. Rejects with a message for the user if the folder can't be read. */
  listFolder(path: string, withHidden?: boolean): FolderListing;
  /** Returns the new folder's path. */
  createFolder(parent: string, name: string): string;
  /** Opens the browser's developer tools at the element there. */
  inspect(x: number, y: number): void;
}

/**
 * A menu item whose `click` was replaced by an id. The roles that act on the window or the application (`close`,
 * `minimize`, `quit`) were replaced by ids too. The page performs the other roles itself.
 */
export interface WireMenuItem extends Omit<MenuItem, "click" | "submenu"> {
  id?: number;
  submenu?: WireMenuItem[];
}

export interface FolderListing {
  /** Absolute and normalised. In a request, `~` or an empty path means the home folder. */
  path: string;
  /** Null if this is a root. */
  parent: string | null;
  /** Places to jump to: home, desktop, downloads and the file system's roots. */
  places: { label: string; path: string }[];
  /** Folders first, then sorted by name, with `2` before `10`. Hidden files only on request. */
  entries: { name: string; path: string; isFolder: boolean; sizeBytes: number; modifiedMs: number }[];
}

/** Calls to the main process that implement `PageShell`. */
export interface PageCalls {
  pageState(state: PageState): void;
  pressShortcut(accelerator: string): void;
  openDialog(options: FileDialogOptions): { canceled: boolean; filePaths: string[] };
  saveDialog(options: FileDialogOptions): { canceled: boolean; filePath?: string };
  errorBox(title: string, content: string): void;
  /** Returns whether the user clicked the notification. */
  notify(options: NotificationOptions): boolean;
  openPath(path: string): void;
  showItemInFolder(path: string): void;
  copyText(text: string): void;
  windowAction(action: "minimize" | "maximize" | "unmaximize" | "close" | "quit"): void;
  /** Calls a method of an exposed object. */
  callRemote(object: string, member: string, args: unknown[]): unknown;
  /** Returns the path of the file that the page has stored under this key. */
  getFilePath(key: number): string;
}

export interface PageState {
  isLoaded: boolean;
  isFocused: boolean;
  isVisible: boolean;
  prefersDark: boolean;
}

/** Questions that only the page's browser can deal with. The answer is false if it can't. */
export interface PageQuestions {
  copyText(text: string): boolean;
  /** Answers when the notification is gone, with whether the user clicked it. */
  notify(options: NotificationOptions): boolean;
}

export interface PageNotices {
  /** The accelerators that the page must report when they are pressed. */
  shortcuts(accelerators: string[]): void;
  attention(isWanted: boolean): void;
}

export interface NotificationOptions {
  title: string;
  body: string;
  silent?: boolean;
}

/** The id of the element in the page's document that holds `PageStart` as JSON. */
export const PAGE_START_ID = "desktop-shell";

export interface PageStart {
  /** Identifies this load of the document in the page's messages. */
  page: number;
  context: Record<string, unknown>;
  notices: { [Name in "menuBar" | "contextMenu" | "shortcuts"]?: Parameters<(LayerNotices & PageNotices)[Name]> };
}

/** The body of a synchronous request. */
export interface SyncRequest {
  page: number;
  /** How many messages the page sent before this request. They are handled first. */
  sentCount: number;
  /** The last of these messages, which couldn't be sent because the socket wasn't open. */
  unsent: FromPage[];
  ask:
    | { type: "send"; channel: string; args: unknown[] }
    | { type: "read"; object: string; member: string }
    /** If the result is a promise, its value comes over the socket, with this id. */
    | { type: "run"; object: string; member: string; args: unknown[]; id: number };
}

export type SyncAnswer = Answer | { isMethod: true } | { isPromise: true };

/** Why the main process closed a page's socket for good. */
export const socketEnds = {
  /** The window is closed. */
  closed: 4000,
  /** Another page of the window has replaced this one. */
  replaced: 4001,
  /** Messages were lost, so the page may show outdated content and must reload. */
  reload: 4002,
} as const;

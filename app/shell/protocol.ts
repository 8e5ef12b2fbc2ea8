import type { FileDialogOptions, MenuItem, MessageBoxOptions } from "./shell.ts";

/**
 * What a page and the main process say to each other over the page's socket, one JSON text each. `call` goes from the
 * page to the layer, `ask` from the layer to what it draws in the page; both are answered under their id.
 */
export type FromPage =
  | { type: "send"; channel: string; args: unknown[] }
  | { type: "invoke"; id: number; channel: string; args: unknown[] }
  | { type: "call"; id: number; name: keyof LayerCalls | keyof PageCalls; args: unknown[] }
  | ({ type: "answer"; id: number } & Answer);

export type ToPage =
  | { type: "event"; channel: string; args: unknown[] }
  | { type: "ask"; id: number; name: keyof LayerQuestions | keyof PageQuestions; args: unknown[] }
  /** Takes a question back, for example when another window answered it. */
  | { type: "withdraw"; id: number }
  | { type: "notice"; name: keyof LayerNotices | keyof PageNotices; args: unknown[] }
  | ({ type: "answer"; id: number } & Answer);

export type Answer = { value: unknown } | { error: { message: string; stack?: string } };

/** What the layer has the page draw and answer. */
export interface LayerQuestions {
  errorBox(title: string, content: string): void;
  messageBox(options: MessageBoxOptions): { response: number; checkboxChecked: boolean };
  openDialog(options: FileDialogOptions): { canceled: boolean; filePaths: string[] };
  saveDialog(options: FileDialogOptions): { canceled: boolean; filePath?: string };
  /** The id of the chosen item, or null. Without a place the menu opens at the pointer. */
  popupMenu(items: WireMenuItem[], at: { x?: number; y?: number }): number | null;
}

/** What the layer tells the page to draw from now on. */
export interface LayerNotices {
  menuBar(items: WireMenuItem[]): void;
  contextMenu(options: { copy: boolean; inspect: boolean }): void;
}

/** What the drawn part asks of the main process. */
export interface LayerCalls {
  /** The application menu's item of this id was chosen. */
  clickMenu(id: number): void;
  /** Only while a file dialog is open. Fails with a message for the user when the folder can't be read. */
  listFolder(path: string, withHidden?: boolean): FolderListing;
  /** Gives back the new folder's path. */
  createFolder(parent: string, name: string): string;
  /** Opens the browser's developer tools for the element at this place. */
  inspect(x: number, y: number): void;
}

/**
 * A menu item whose `click` has become an id. Roles that act on the window or the application (`close`, `minimize`,
 * `quit`) have become ids too; the page performs the other roles itself.
 */
export interface WireMenuItem extends Omit<MenuItem, "click" | "submenu"> {
  id?: number;
  submenu?: WireMenuItem[];
}

export interface FolderListing {
  /** Absolute and normalised; `~` and an empty path mean the home folder. */
  path: string;
  /** Null at a root. */
  parent: string | null;
  /** Home, desktop, downloads, the file system's roots: places to jump to. */
  places: { label: string; path: string }[];
  /** Folders first, then by name as a person sorts; hidden files only when asked for. */
  entries: { name: string; path: string; isFolder: boolean; sizeBytes: number; modifiedMs: number }[];
}

/** What the page's own part of the layer asks of the main process, for `PageShell`. */
export interface PageCalls {
  pageState(state: PageState): void;
  pressShortcut(accelerator: string): void;
  openDialog(options: FileDialogOptions): { canceled: boolean; filePaths: string[] };
  saveDialog(options: FileDialogOptions): { canceled: boolean; filePath?: string };
  errorBox(title: string, content: string): void;
  /** Whether the notification was clicked. */
  notify(options: NotificationOptions): boolean;
  openPath(path: string): void;
  showItemInFolder(path: string): void;
  copyText(text: string): void;
  windowAction(action: "minimize" | "maximize" | "unmaximize" | "close" | "quit"): void;
  /** The path of a file that the page keeps for this question under the key. */
  getFilePath(key: number): string;
}

export interface PageState {
  isLoaded: boolean;
  isFocused: boolean;
  isVisible: boolean;
  prefersDark: boolean;
}

/** What only the page's browser can do; false where it doesn't. */
export interface PageQuestions {
  copyText(text: string): boolean;
  /** Answered when the notification is gone: whether it was clicked. */
  notify(options: NotificationOptions): boolean;
}

export interface PageNotices {
  /** The accelerators that the main process wants to hear of. */
  shortcuts(accelerators: string[]): void;
  attention(isWanted: boolean): void;
}

export interface NotificationOptions {
  title: string;
  body: string;
  silent?: boolean;
}

/** Stands in the page's document as JSON, in the element of this id. */
export const PAGE_START_ID = "desktop-shell";

export interface PageStart {
  /** Names this load of the document in what the page sends. */
  page: number;
  context: Record<string, unknown>;
  notices: { [Name in "menuBar" | "contextMenu" | "shortcuts"]?: Parameters<(LayerNotices & PageNotices)[Name]> };
}

/** The body of a synchronous request. */
export interface SyncRequest {
  page: number;
  /** So many messages went out before this request, and are to be handled first. */
  sentCount: number;
  /** The last of them, which found no open socket. */
  unsent: FromPage[];
  ask:
    | { type: "send"; channel: string; args: unknown[] }
    | { type: "read"; object: string; member: string }
    /** A promise is answered over the socket, under this id. */
    | { type: "run"; object: string; member: string; args: unknown[]; id: number };
}

export type SyncAnswer = Answer | { isMethod: true } | { isPromise: true };

/** Why the main process ended a page's socket for good. */
export const socketEnds = {
  /** The window is closed. */
  closed: 4000,
  /** Another page of the window took its place. */
  replaced: 4001,
  /** Messages were lost on the way, so what the page shows can't be trusted. */
  reload: 4002,
} as const;

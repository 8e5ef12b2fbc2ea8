import type { FileDialogOptions, MenuItem, MessageBoxOptions } from "./shell.ts";

/**
 * What a page and the main process say to each other over the page's socket, one JSON text each. `call` goes from the
 * page to the layer, `ask` from the layer to what it draws in the page; both are answered under their id.
 */
export type FromPage =
  | { type: "send"; channel: string; args: unknown[] }
  | { type: "invoke"; id: number; channel: string; args: unknown[] }
  | { type: "call"; id: number; name: keyof LayerCalls; args: unknown[] }
  | ({ type: "answer"; id: number } & Answer);

export type ToPage =
  | { type: "event"; channel: string; args: unknown[] }
  | { type: "ask"; id: number; name: keyof LayerQuestions; args: unknown[] }
  /** Takes a question back, for example when another window answered it. */
  | { type: "withdraw"; id: number }
  | { type: "notice"; name: keyof LayerNotices; args: unknown[] }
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
  listFolder(path: string): FolderListing;
  /** Gives back the new folder's path. */
  createFolder(parent: string, name: string): string;
  /** Opens the browser's developer tools for the element at this place. */
  inspect(x: number, y: number): void;
}

/** A menu item whose `click` has become an id; items with a role or a submenu have none. */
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
  /** Folders first, then by name as a person sorts; hidden files are left out. */
  entries: { name: string; path: string; isFolder: boolean; sizeBytes: number; modifiedMs: number }[];
}

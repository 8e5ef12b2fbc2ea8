/**
 * What the application uses of the desktop. The main process creates one `DesktopShell` and passes it to services and
 * add-ons as `desktopShell`. Nothing outside `app/shell` knows how it is implemented.
 */
export interface DesktopShell {
  app: ShellApp;
  windows: ShellWindows;
  messages: MessageBus;
  /** Objects that windows may call. They can't reach any other object of the main process. */
  remote: { expose<T extends object>(name: string, target: T, members: readonly (keyof T & string)[]): void };
  dialogs: ShellDialogs;
  menus: ShellMenus;
  desktop: ShellDesktop;
  secrets: ShellSecrets;
  theme: { isDark(): boolean; onChange(listener: () => void): () => void };
  clipboard: { writeText(text: string): void };
  Notification: new (options: { title: string; body: string; silent?: boolean }) => {
    show(): void;
    on(event: "click", listener: () => void): void;
  };
  /** Keyboard shortcuts that act only while a window of the application has the focus. */
  shortcuts: { register(accelerator: string, listener: () => void): void; unregister(accelerator: string): void };
  /** Returns null if the system has no tray or the icon can't be read. */
  tray(options: { icon: string; tooltip: string; menu: MenuItem[] }): { destroy(): void } | null;
}

export interface ShellApp {
  /** The folder that holds the application's manifest. */
  readonly appPath: string;
  readonly userDataPath: string;
  /** This program can also run plain scripts: workers, the command-line client, elevated helpers. */
  readonly executablePath: string;
  getPath(name: "home" | "temp" | "downloads" | "desktop"): string;
  /** Returns false if another instance has the lock. That one gets `second-instance` with this one's arguments. */
  requestSingleInstanceLock(): boolean;
  /** Has this application started for links with this scheme. On Linux, its windows get their name and icon by the same entry. */
  registerScheme(scheme: string): void;
  disableHardwareAcceleration(): void;
  whenReady(): Promise<void>;
  /** Brings the application to the front and gives it the focus. */
  focus(): void;
  /** Emits `before-quit`. If no listener prevents it, closes the windows and ends the process. */
  quit(): void;
  exit(code: number): void;
  /** Starts the application again once this instance has ended and released its lock. */
  relaunch(): void;
  bounceDock?(type: "critical"): void;
  on(event: "ready" | "activate" | "all-windows-closed" | "quit", listener: () => void): void;
  on(event: "second-instance", listener: (argv: string[]) => void): void;
  on(event: "open-file" | "open-url", listener: (value: string) => void): void;
  on(event: "before-quit", listener: (event: Preventable) => void): void;
  off(event: string, listener: (...args: never[]) => void): void;
}

export interface Preventable {
  preventDefault(): void;
}

export interface ShellWindows {
  open(options: WindowOptions): ShellWindow;
  /**
   * Sets what every page gets with its document, so that it can draw itself without a request: the classes of its root
   * element, and the values of `PageShell.context`. `describe` is called at each load of a page.
   */
  describePages(describe: (window: ShellWindow) => { documentClass: string; context: Record<string, unknown> }): void;
  /** Shows a web page in a window that has no connection to the application. */
  openOutside(url: string, size: { width: number; height: number }): void;
  /** Adds files to those that pages can load. Their addresses are below this folder, relative to the page's own. */
  serve(folder: string, files: ServedFiles): void;
  /** Oldest first. */
  all(): ShellWindow[];
  focused(): ShellWindow | null;
}

export interface ServedFiles {
  /** Returns null if there is no such file. The name's last part decides what type of file it is. */
  read(name: string): Promise<Buffer | string | null>;
  /** The scripts that run in a window before its page's own, in this order. */
  listScripts?(window: ShellWindow): string[];
}

export interface WindowOptions {
  /** A page of the built windows, for example `app` or `about`. */
  page: string;
  title: string;
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  resizable?: boolean;
  backgroundColor: string;
  /** Remembers size and position under this name until the next run. */
  rememberBoundsAs?: string;
  /** Shows the application menu at the top of the page. */
  menuBar?: boolean;
}

export interface ShellWindow {
  readonly id: number;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  isMinimized(): boolean;
  isDestroyed(): boolean;
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  /** Omitted values stay as they are. */
  setBounds(bounds: Partial<{ x: number; y: number; width: number; height: number }>): void;
  moveTop(): void;
  setAlwaysOnTop(on: boolean): void;
  /** Asks for the user's attention until the window gets the focus. */
  flash(on: boolean): void;
  reload(): void;
  /** Like `reload`, but also works if the page has stopped answering. */
  restart(): void;
  openDevTools(at?: { x: number; y: number }): void;
  close(): void;
  /** Sends only to this window's page. */
  send(channel: string, ...args: unknown[]): void;
  /** Like `send`, but takes the list of arguments as JSON. */
  sendJson(channel: string, args: string): void;
  /**
   * For large states of which only the latest counts. In quick succession, some are left out. Whatever is sent later
   * still arrives later.
   */
  sendPacedJson(channel: string, args: string): void;
  on(event: "close", listener: (event: Preventable) => void): void;
  on(event: "ready-to-show" | "loaded" | "show" | "minimize" | "focus" | "closed", listener: () => void): void;
}

/** One emitter for messages from windows and for the main process's own events. */
export interface MessageBus {
  /** `event` is null if the main process emitted the event itself. */
  on(channel: string, listener: (event: SenderEvent | null, ...args: never[]) => void): void;
  once(channel: string, listener: (event: SenderEvent | null, ...args: never[]) => void): void;
  off(channel: string, listener: (...args: never[]) => void): void;
  removeAllListeners(channel: string): void;
  /** Calls the listeners synchronously and in order. If one throws, the caller gets the error. */
  emit(channel: string, ...args: unknown[]): void;
  /** Like `emit`, but takes the list of arguments as JSON, which is only parsed if someone listens. */
  emitJson(channel: string, args: string): void;
  /** Called for each message from a window that has no listener. */
  onUnheard(listener: (channel: string, event: SenderEvent, args: unknown[]) => void): void;
  /** Handles the requests that windows make with `invoke`. */
  handle(channel: string, handler: (event: SenderEvent, ...args: never[]) => unknown): void;
}

export interface SenderEvent {
  readonly window: ShellWindow;
  /** Replies only to the page that sent the message. */
  reply(channel: string, ...args: unknown[]): void;
  /** The answer to a synchronous request. */
  returnValue?: unknown;
}

export interface ShellDialogs {
  showErrorBox(title: string, content: string): void;
  /** Without a window, the box appears in the current one, or in a new one if none is open. */
  showMessageBox(
    window: ShellWindow | null,
    options: MessageBoxOptions,
  ): Promise<{ response: number; checkboxChecked: boolean }>;
  showOpenDialog(
    window: ShellWindow | null,
    options: FileDialogOptions,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(
    window: ShellWindow | null,
    options: FileDialogOptions,
  ): Promise<{ canceled: boolean; filePath?: string }>;
}

export interface MessageBoxOptions {
  type?: "info" | "warning" | "question" | "error";
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  /** The answer if the user closes the box without pressing a button. */
  cancelId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
}

export interface FileDialogOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
  /** Extensions are compared with the end of the name, so that `tar.gz` works. */
  filters?: { name: string; extensions: string[] }[];
  properties?: ("openFile" | "openDirectory" | "multiSelections" | "createDirectory")[];
}

export interface MenuItem {
  type?: "normal" | "separator" | "checkbox";
  label?: string;
  accelerator?: string;
  enabled?: boolean;
  checked?: boolean;
  /** An action that the page or the system performs itself. */
  role?: "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll" | "close" | "minimize" | "quit";
  submenu?: MenuItem[];
  click?(): void;
}

export interface ShellMenus {
  /** Replaces the whole menu; may be called at any time. */
  setApplicationMenu(items: MenuItem[]): void;
  popup(window: ShellWindow, items: MenuItem[], options?: { x?: number; y?: number; onClose?: () => void }): void;
  /** Sets the menu for right clicks in all windows, including those opened later. */
  setContextMenu(options: { copy: boolean; inspect: boolean }): void;
}

export interface ShellDesktop {
  /**
   * Only for `http:` and `https:` addresses. Opens them with the program, which can have arguments, or else with the
   * system's default browser. Rejects if that fails.
   */
  openExternal(url: string, program?: string[]): Promise<void>;
  /** Opens a file or folder with its default program. Rejects on failure. */
  openPath(path: string): Promise<void>;
  showItemInFolder(path: string): void;
  trashItem(path: string): Promise<void>;
  /** On macOS, the folder in the Dock that has this new file asks for attention. Elsewhere nothing happens. */
  announceDownload(path: string): Promise<void>;
}

/** Encrypts with a key from the system's secret store, or else from a file that only its owner can read. */
export interface ShellSecrets {
  isAvailable(): boolean;
  encrypt(text: string): Buffer;
  decrypt(data: Buffer): string;
}

/** The API that pages get as `window.desktopShell`. */
export interface PageShell {
  /** The values that `describePages` supplied when this page was loaded. */
  readonly context: Readonly<Record<string, unknown>>;
  send(channel: string, ...args: unknown[]): void;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Returns a function that removes the listener. */
  on(channel: string, listener: (event: object, ...args: never[]) => void): () => void;
  /** Calls this page's own listeners, as if the message had come from the main process. */
  emit(channel: string, ...args: unknown[]): void;
  /** Returns an exposed object of the main process. Its methods answer with promises. */
  remoteAsync<T extends object>(name: string): Async<T>;
  /** The real path of a dropped or chosen file. */
  getFilePath(file: File): Promise<string>;
  showOpenDialog(options: FileDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(options: FileDialogOptions): Promise<{ canceled: boolean; filePath?: string }>;
  showErrorBox(title: string, content: string): void;
  /** The items' `click` runs in the page. */
  popupMenu(items: MenuItem[], options?: { x?: number; y?: number; onClose?: () => void }): void;
  notify(options: { title: string; body: string; silent?: boolean }, onClick?: () => void): void;
  openPath(path: string): void;
  showItemInFolder(path: string): void;
  copyText(text: string): void;
  currentWindow: { minimize(): void; maximize(): void; unmaximize(): void; isMaximized(): boolean; close(): void };
}

/** An object whose methods all answer later. */
export type Async<T> = {
  [Member in keyof T]: T[Member] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

/**
 * What add-ons find in `window.desktopShell` besides. Each call blocks the page until the answer arrives, and throws a
 * failure at its caller. An effect that does so takes the whole page down, so the application's own code can't see these.
 */
export interface BlockingPageShell extends PageShell {
  sendSync(channel: string, ...args: unknown[]): unknown;
  /** Returns an exposed object of the main process. Its members answer synchronously; promises arrive as promises. */
  remote<T extends object>(name: string): T;
}

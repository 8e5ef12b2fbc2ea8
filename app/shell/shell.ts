/**
 * What the application asks of the desktop. The main process gets one `DesktopShell`, hands it to services and
 * add-ons as `desktopShell`, and nothing outside `app/shell` knows how it is made.
 */
export interface DesktopShell {
  app: ShellApp;
  windows: ShellWindows;
  messages: MessageBus;
  /** Objects that windows may read and call synchronously. Nothing else of the main process is within their reach. */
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
  /** Null where the system has no tray or the icon can't be read. */
  tray(options: { icon: string; tooltip: string; menu: MenuItem[] }): { destroy(): void } | null;
}

export interface ShellApp {
  /** The folder that holds the application's manifest. */
  readonly appPath: string;
  readonly userDataPath: string;
  /** Also runs plain scripts: workers, the command-line client, elevated helpers. */
  readonly executablePath: string;
  getPath(name: "home" | "temp" | "downloads" | "desktop"): string;
  /** False when another instance holds it; that one then hears `second-instance` with this one's arguments. */
  requestSingleInstanceLock(): boolean;
  registerScheme(scheme: string): void;
  disableHardwareAcceleration(): void;
  whenReady(): Promise<void>;
  /** Brings the application to the front, taking the focus from others. */
  focus(): void;
  /** Raises `before-quit`; when no listener prevents it, closes the windows and ends the process. */
  quit(): void;
  exit(code: number): void;
  /** Starts the application again once this instance, with its lock, has gone. */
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
   * Tells what every page gets together with its document, so that it draws right at once and asks nothing before:
   * the classes of its root element, and values for `PageShell.context`. Read at each load of a page.
   */
  describePages(describe: (window: ShellWindow) => { documentClass: string; context: Record<string, unknown> }): void;
  /** Oldest first. */
  all(): ShellWindow[];
  focused(): ShellWindow | null;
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
  /** Keeps size and place between runs under this name. */
  rememberBoundsAs?: string;
  /** Drawn by the layer at the top of the page, where the system itself shows no menu. */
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
  /** Values not given are kept. */
  setBounds(bounds: Partial<{ x: number; y: number; width: number; height: number }>): void;
  moveTop(): void;
  setAlwaysOnTop(on: boolean): void;
  /** Asks for attention until the window has the focus. */
  flash(on: boolean): void;
  reload(): void;
  openDevTools(at?: { x: number; y: number }): void;
  close(): void;
  /** To this window's page only. */
  send(channel: string, ...args: unknown[]): void;
  /** For arguments that are a JSON text already: that of their list. */
  sendJson(channel: string, args: string): void;
  on(event: "close", listener: (event: Preventable) => void): void;
  on(event: "ready-to-show" | "loaded" | "show" | "minimize" | "focus" | "closed", listener: () => void): void;
}

/** One emitter for the messages of windows and for the main process's own events. */
export interface MessageBus {
  /** `event` is null for events that the main process raised itself. */
  on(channel: string, listener: (event: SenderEvent | null, ...args: never[]) => void): void;
  once(channel: string, listener: (event: SenderEvent | null, ...args: never[]) => void): void;
  off(channel: string, listener: (...args: never[]) => void): void;
  removeAllListeners(channel: string): void;
  /** Calls the listeners at once and in order; what one throws reaches the caller. */
  emit(channel: string, ...args: unknown[]): void;
  /** For arguments as the JSON text of their list, which is read only when someone listens. */
  emitJson(channel: string, args: string): void;
  /** Hears of each message of a window for which there is no listener. */
  onUnheard(listener: (channel: string, event: SenderEvent, args: unknown[]) => void): void;
  /** A request that a window makes with `invoke`. */
  handle(channel: string, handler: (event: SenderEvent, ...args: never[]) => unknown): void;
}

export interface SenderEvent {
  readonly window: ShellWindow;
  /** To the page that sent the message, and to no other. */
  reply(channel: string, ...args: unknown[]): void;
  /** The answer to a synchronous request. */
  returnValue?: unknown;
}

export interface ShellDialogs {
  showErrorBox(title: string, content: string): void;
  /** Without a window the box opens one of its own. */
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
  /** The answer when the box is closed without a button. */
  cancelId?: number;
  checkboxLabel?: string;
  checkboxChecked?: boolean;
}

export interface FileDialogOptions {
  title?: string;
  defaultPath?: string;
  buttonLabel?: string;
  /** Matched against the end of the name, so that `tar.gz` works. */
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
  /** The menu of a right click in any window, now and later. */
  setContextMenu(options: { copy: boolean; inspect: boolean }): void;
}

export interface ShellDesktop {
  /** `http:` and `https:` addresses only; rejects when the system refuses. */
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder with its program; rejects on failure. */
  openPath(path: string): Promise<void>;
  showItemInFolder(path: string): void;
  trashItem(path: string): Promise<void>;
}

/** Encryption with a key that the system's secret store keeps, or else a file that only its owner can read. */
export interface ShellSecrets {
  isAvailable(): boolean;
  encrypt(text: string): Buffer;
  decrypt(data: Buffer): string;
}

/** What a page gets as `window.desktopShell`. */
export interface PageShell {
  /** What `describePages` told when this page was loaded. */
  readonly context: Readonly<Record<string, unknown>>;
  send(channel: string, ...args: unknown[]): void;
  sendSync(channel: string, ...args: unknown[]): unknown;
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  /** Gives back the function that ends the listening. */
  on(channel: string, listener: (event: object, ...args: never[]) => void): () => void;
  /** To this page's own listeners, as if it had come from the main process. */
  emit(channel: string, ...args: unknown[]): void;
  /** An exposed object of the main process; its members answer synchronously, promises arrive as promises. */
  remote<T extends object>(name: string): T;
  /** The real path of a dropped or chosen file. */
  getFilePath(file: File): Promise<string>;
  showOpenDialog(options: FileDialogOptions): Promise<{ canceled: boolean; filePaths: string[] }>;
  showSaveDialog(options: FileDialogOptions): Promise<{ canceled: boolean; filePath?: string }>;
  showErrorBox(title: string, content: string): void;
  /** Items keep their `click` in the page. */
  popupMenu(items: MenuItem[], options?: { x?: number; y?: number; onClose?: () => void }): void;
  notify(options: { title: string; body: string; silent?: boolean }, onClick?: () => void): void;
  openPath(path: string): void;
  showItemInFolder(path: string): void;
  copyText(text: string): void;
  currentWindow: { minimize(): void; maximize(): void; unmaximize(): void; isMaximized(): boolean; close(): void };
}

import { matchesAccelerator } from "../../renderer/_components/menus/accelerator.ts";
import type { PageStart } from "../protocol.ts";
import type { Async, BlockingPageShell, PageShell } from "../shell.ts";
import { toWireMenu } from "../wireMenu.ts";
import type { PageConnection } from "./PageConnection.ts";

declare global {
  interface Window {
    readonly desktopShell: PageShell;
    /** Files whose path the page asks for. The browser tells the path only to the main process. */
    desktopShellFiles: Map<number, File>;
  }
}

export function createPageShell(start: PageStart, connection: PageConnection): BlockingPageShell {
  const act = (action: "minimize" | "maximize" | "unmaximize" | "close" | "quit") =>
    connection.order("windowAction", action);
  let lastFile = 0;
  window.desktopShellFiles = new Map();

  return {
    context: start.context,
    send: (channel, ...args) => connection.send(channel, ...args),
    sendSync: (channel, ...args) => getValue(connection.askNow(() => ({ type: "send", channel, args }))),
    invoke: (channel, ...args) => connection.invoke(channel, ...args),
    on: (channel, listener) => connection.on(channel, listener),
    emit: (channel, ...args) => connection.emit(channel, ...args),
    remote: <T extends object>(name: string) => createRemote(name, connection) as T,
    remoteAsync: <T extends object>(name: string) => createRemoteAsync(name, connection) as Async<T>,
    getFilePath: async (file) => {
      const key = ++lastFile;
      window.desktopShellFiles.set(key, file);
      try {
        return await connection.call("getFilePath", key);
      } finally {
        window.desktopShellFiles.delete(key);
      }
    },
    showOpenDialog: (options) => connection.call("openDialog", options),
    showSaveDialog: (options) => connection.call("saveDialog", options),
    showErrorBox: (title, content) => connection.order("errorBox", title, content),
    popupMenu: (items, { x, y, onClose } = {}) => {
      const acts: (() => void)[] = [];
      const wireItems = toWireMenu(items, act, (click) => acts.push(click) - 1);
      connection
        .askHere("popupMenu", wireItems, { x, y })
        .then((id) => {
          onClose?.();
          if (id !== null) acts[id]?.();
        })
        .catch(reportError);
    },
    notify: (options, onClick) => {
      connection
        .call("notify", options)
        .then((isClicked) => isClicked && onClick?.())
        .catch(reportError);
    },
    openPath: (path) => connection.order("openPath", path),
    showItemInFolder: (path) => connection.order("showItemInFolder", path),
    copyText: (text) => connection.order("copyText", text),
    currentWindow: {
      minimize: () => act("minimize"),
      maximize: () => act("maximize"),
      unmaximize: () => act("unmaximize"),
      isMaximized: () => outerWidth >= screen.availWidth && outerHeight >= screen.availHeight,
      close: () => act("close"),
    },
  };
}

function createRemoteAsync(object: string, connection: PageConnection): object {
  return new Proxy(
    {},
    {
      get(_target, member) {
        // JavaScript reads `then` when an async function returns the object.
        if (typeof member === "symbol" || member === "then") return undefined;
        return (...args: unknown[]) => connection.call("callRemote", object, member, args);
      },
    },
  );
}

/** Reading a member asks the main process each time. Methods are cached, since they don't change. */
function createRemote(object: string, connection: PageConnection): object {
  const methods = new Map<string, (...args: unknown[]) => unknown>();
  return new Proxy(
    {},
    {
      get(_target, member) {
        // JavaScript reads `then` when an async function returns the object.
        if (typeof member === "symbol" || member === "then") return undefined;
        const known = methods.get(member);
        if (known) return known;
        const answer = connection.askNow(() => ({ type: "read", object, member }));
        if (!("isMethod" in answer)) return getValue(answer);
        const method = (...args: unknown[]) =>
          getValue(connection.askNow((id) => ({ type: "run", object, member, args, id })));
        methods.set(member, method);
        return method;
      },
    },
  );
}

function getValue(answer: { isMethod: true } | { value?: unknown }): unknown {
  return "value" in answer ? answer.value : undefined;
}

/** Reports the page's state to the main process, and does what only the page's browser can do. */
export function followPage(connection: PageConnection): void {
  const dark = matchMedia("(prefers-color-scheme: dark)");
  const tell = () =>
    connection.order("pageState", {
      isLoaded: document.readyState === "complete",
      isFocused: document.hasFocus(),
      isVisible: document.visibilityState === "visible",
      prefersDark: dark.matches,
    });
  let resizing = 0;
  window.addEventListener("resize", () => {
    clearTimeout(resizing);
    resizing = window.setTimeout(tell, 200);
  });
  for (const event of ["load", "focus", "blur"]) window.addEventListener(event, tell);
  document.addEventListener("visibilitychange", tell);
  dark.addEventListener("change", tell);
  tell();

  let shortcuts: string[] = [];
  connection.onNotices({
    shortcuts: (accelerators) => {
      shortcuts = accelerators;
    },
    attention: (isWanted) => {
      document.title = `${isWanted ? "● " : ""}${document.title.replace(/^● /, "")}`;
    },
  });
  window.addEventListener(
    "keydown",
    (event) => {
      const shortcut = shortcuts.find((accelerator) => matchesAccelerator(event, accelerator));
      if (!shortcut) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (!event.repeat) connection.order("pressShortcut", shortcut);
    },
    true,
  );

  connection.answerQuestions({
    copyText: (_withdrawn, text) =>
      navigator.clipboard.writeText(text).then(
        () => true,
        () => false,
      ),
    notify: async (_withdrawn, { title, body, silent }) => {
      if (Notification.permission !== "granted") return false;
      const notification = new Notification(title, { body, silent });
      const { promise, resolve } = Promise.withResolvers<boolean>();
      notification.addEventListener("click", () => resolve(true));
      for (const event of ["close", "error"]) notification.addEventListener(event, () => resolve(false));
      return await promise;
    },
  });
}

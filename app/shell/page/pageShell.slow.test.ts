import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import type { Page } from "playwright-core";
import type { BlockingPageShell } from "../shell.ts";
import { PageOpener } from "../testing/openPages.ts";
import { startApplication, type TestApplication } from "../testing/startApplication.ts";

let pages: PageOpener;
let application: TestApplication;
let page: Page;

beforeAll(async () => {
  pages = await PageOpener.create();
});
afterAll(() => pages.close());

beforeEach(async () => {
  application = await startApplication({ pagesPath: pages.pagesPath, env: { ORVEL_WINDOWS: "address" } });
  page = await openWindow();
});

async function openWindow(): Promise<Page> {
  await application.run((shell, kept) => {
    kept.window = shell.windows.open({
      page: "app",
      title: "Test & try",
      width: 800,
      height: 600,
      backgroundColor: "white",
      menuBar: true,
    });
    kept.window.send("early", "sent before the page was there");
  });
  return await pages.openNext(application);
}

test("a page starts with what the application told, whatever it contains", async () => {
  await application.run((shell) =>
    shell.windows.describePages((window) => ({
      documentClass: 'dark "x',
      context: { text: "</script><!--", id: window.id },
    })),
  );
  await page.reload();
  const seen = await page.evaluate(() => ({
    title: document.title,
    documentClass: document.documentElement.className,
    context: window.desktopShell.context,
  }));
  expect(seen).toEqual({ title: "Test & try", documentClass: 'dark "x', context: { text: "</script><!--", id: 1 } });
});

test("requests are answered, and fail with the message and stack of the main process", async () => {
  await application.run((shell) => {
    shell.messages.handle("double", (_event, value: number) => value * 2);
    shell.messages.handle("fail", () => {
      throw new Error("This went wrong.");
    });
  });
  const outcome = await page.evaluate(async () => {
    const { desktopShell } = window;
    const error = await desktopShell.invoke("fail").catch((failure: Error) => failure);
    const { message, stack } = error as Error;
    const unknown = await desktopShell.invoke("nobody").catch((failure: Error) => failure.message);
    const large = await desktopShell
      .invoke("double", "x".repeat(70_000_000))
      .catch((failure: Error) => failure.message);
    return { message, stack, unknown, large, value: await desktopShell.invoke("double", 4) };
  });
  expect(outcome).toMatchObject({
    message: "This went wrong.",
    stack: expect.stringMatching(/This went wrong\.\n +at /),
    unknown: "Nothing answers requests on nobody.",
    large: "This message is too large.",
    value: 8,
  });
});

test("no event overtakes the answer to an earlier request", async () => {
  await application.run((shell, kept) => {
    let count = 0;
    shell.messages.handle("count", () => count);
    shell.messages.on("next", () => kept.window.send("counted", ++count));
  });
  const heard = await (
    await openWindow()
  ).evaluate(async () => {
    const { desktopShell } = window;
    const counts: unknown[] = [];
    const { promise: done, resolve } = Promise.withResolvers<void>();
    desktopShell.on("counted", (_event, count) => {
      counts.push(count);
      if (count === 100) resolve();
    });
    for (let round = 0; round < 100; round++) {
      void desktopShell.invoke("count").then((count) => counts.push(count));
      desktopShell.send("next");
    }
    await done;
    return counts;
  });
  expect(heard).toEqual(Array.from({ length: 200 }, (_, index) => Math.ceil(index / 2)));
});

test("a reply goes to the page that asked, an event to its window, and a failing listener harms neither", async () => {
  const other = await openWindow();
  await application.run((shell, kept) => {
    process.on("uncaughtException", (error) => (kept.failure = error.message));
    shell.messages.on("ask", (event, value: string) => event!.reply("reply", value));
    shell.messages.on("broken", () => {
      throw new Error("A listener failed.");
    });
  });
  for (const each of [page, other]) {
    await each.evaluate(() => {
      const heard: unknown[] = [];
      Object.assign(window, { heard });
      for (const channel of ["reply", "event"]) {
        window.desktopShell.on(channel, (_event, ...args) => heard.push(...args));
      }
    });
  }
  await page.evaluate(() => {
    window.desktopShell.send("broken");
    window.desktopShell.send("ask", "from the first window");
  });
  await application.run((_shell, kept) => kept.window.send("event", "to the second window"));
  const read = (each: Page) => each.evaluate(() => (window as unknown as { heard: string[] }).heard);
  await expect.poll(() => read(page)).toEqual(["from the first window"]);
  await expect.poll(() => read(other)).toEqual(["to the second window"]);
  expect(await application.run((_shell, kept) => kept.failure)).toBe("A listener failed.");
});

test("synchronous reads come after what was sent before, and reach listed members only", async () => {
  await application.run((shell, kept) => {
    kept.state = [];
    shell.messages.on("add", (_event, value: string) => kept.state.push(value));
    shell.messages.on("state", (event) => (event!.returnValue = kept.state));
    class Store {
      count = 1;
      secret = "secret";
      raise(by: number) {
        this.count += by;
        return this.count;
      }
      later() {
        return Promise.resolve(this.count);
      }
      fail() {
        throw new Error("No.");
      }
    }
    shell.remote.expose("store", new Store(), ["count", "raise", "later", "fail"]);
  });
  const seen = await page.evaluate(async () => {
    const desktopShell = window.desktopShell as BlockingPageShell;
    const store = desktopShell.remote<{
      count: number;
      raise(by: number): number;
      later(): Promise<number>;
      fail(): void;
      [other: string]: unknown;
    }>("store");
    const attempt = (act: () => unknown) => {
      try {
        return act();
      } catch (error) {
        return (error as Error).message;
      }
    };
    for (let index = 0; index < 50; index++) desktopShell.send("add", index);
    return {
      state: desktopShell.sendSync("state"),
      raised: store.raise(2),
      count: store.count,
      later: await store.later(),
      failed: attempt(() => store.fail()),
      refused: ["secret", "constructor", "__proto__"].map((member) => attempt(() => store[member])),
      asked: await desktopShell.remoteAsync<{ raise(by: number): number }>("store").raise(4),
      refusedLater: await desktopShell
        .remoteAsync<{ secret(): void }>("store")
        .secret()
        .catch((error: Error) => error.message),
      unknown: attempt(() => desktopShell.remote<{ exit: unknown }>("process").exit),
    };
  });
  expect(seen).toEqual({
    state: Array.from({ length: 50 }, (_, index) => index),
    raised: 3,
    count: 3,
    later: 3,
    failed: "No.",
    refused: ["secret", "constructor", "__proto__"].map((name) => `Windows have no access to store.${name}.`),
    asked: 7,
    refusedLater: "Windows have no access to store.secret.",
    unknown: "Windows have no access to process.exit.",
  });
});

test("when a connection breaks, what waits fails, and what is sent meanwhile arrives in order", async () => {
  await application.run((shell, kept) => {
    kept.heard = [];
    shell.messages.handle("never", () => new Promise(() => undefined));
    shell.messages.on("number", (_event, value: number) => kept.heard.push(value));
    shell.messages.handle("connected", () => true);
    let count = 0;
    setInterval(() => kept.window.send("number", count++), 2);
  });
  const seen = await page.evaluate(async () => {
    const { desktopShell, sockets } = window;
    const heard: number[] = [];
    const failures: string[] = [];
    desktopShell.on("number", (_event, value: number) => heard.push(value));
    await desktopShell.invoke("connected");
    for (let round = 0; round < 3; round++) {
      desktopShell.invoke("never").catch((error: Error) => failures.push(error.message));
      const broken = new Promise((resolve) => desktopShell.on("connection-lost", resolve));
      // The main process closes a connection that sends something else than messages.
      sockets.at(-1)?.send("no message");
      await broken;
      desktopShell.send("number", round);
      await desktopShell.invoke("connected");
    }
    const [first = 0] = heard;
    return { areInOrder: heard.every((value, index) => value === first + index), failures, count: sockets.length };
  });
  const failures = Array.from({ length: 3 }, () => "The connection with the application was lost.");
  expect(seen).toEqual({ areInOrder: true, failures, count: 4 });
  expect(await application.run((_shell, kept) => kept.heard)).toEqual([0, 1, 2]);
});

test("a window that closes during a request leaves nothing behind, and its page ends", async () => {
  await application.run((shell, kept) => {
    shell.messages.handle("slow", (event) => {
      kept.event = event;
      return new Promise((resolve) => (kept.finish = resolve));
    });
  });
  void page.evaluate(() => window.desktopShell.invoke("slow")).catch(() => undefined);
  await expect.poll(() => application.run((_shell, kept) => "finish" in kept)).toBe(true);
  const left = await application.run(async (shell, kept) => {
    kept.window.close();
    kept.finish("too late");
    await new Promise((resolve) => setTimeout(resolve, 50));
    kept.event.reply("reply");
    return { windows: shell.windows.all().length, isDestroyed: kept.window.isDestroyed() };
  });
  expect(left).toEqual({ windows: 0, isDestroyed: true });
  await page.getByText("This window is closed.").waitFor();
});

test("of large states in quick succession only the first and the latest arrive, ahead of what is sent later", async () => {
  const seen = page.evaluate(
    () =>
      new Promise((resolve) => {
        const values: unknown[] = [];
        window.desktopShell.on("state", (_event, value: number) => {
          if (values.push(value) === 4) resolve(values);
        });
        window.desktopShell.on("news", (_event, value: string) => values.push(value));
        window.desktopShell.send("listening");
      }),
  );
  await application.run(async (shell, kept) => {
    await new Promise((resolve) => shell.messages.once("listening", () => resolve(null)));
    const sendStates = () => {
      for (let state = 1; state <= 100; state++) kept.window.sendPacedJson("state", `[${state}]`);
    };
    sendStates();
    kept.window.send("news", "sent later");
    sendStates();
  });
  expect(await seen).toEqual([1, 100, "sent later", 100]);
});

test("menus and shortcuts of the main process work in the page", async () => {
  await application.run((shell, kept) => {
    kept.chosen = [];
    const choose = (name: string) => () => kept.chosen.push(name);
    const menu = (name: string) => [
      { label: "File", submenu: [{ label: name, accelerator: "CmdOrCtrl+N", click: choose(name) }] },
    ];
    shell.menus.setApplicationMenu(menu("Old item"));
    shell.menus.setApplicationMenu(menu("New item"));
    shell.shortcuts.register("Alt+Shift+R", choose("shortcut"));
    shell.shortcuts.register("Alt+Shift+X", choose("removed"));
    shell.shortcuts.unregister("Alt+Shift+X");
  });
  await page.getByRole("menuitem", { name: "File" }).click();
  await page.getByRole("menuitem", { name: "New item" }).click();
  await page.keyboard.press("Control+n");
  await page.keyboard.press("Alt+Shift+R");
  await page.keyboard.press("Alt+Shift+X");
  // The browser would load the page again, and people would lose what they have typed.
  const isKept = await page.evaluate(() => {
    // As dialogs do.
    document.body.addEventListener("keydown", (event) => event.stopPropagation());
    const russianR = { key: "к", code: "KeyR", ctrlKey: true };
    return [{ key: "F5" }, { key: "F12" }, { key: "BrowserRefresh" }, russianR].map(
      (press) =>
        !document.body.dispatchEvent(new KeyboardEvent("keydown", { ...press, bubbles: true, cancelable: true })),
    );
  });
  expect(isKept).toEqual([true, true, true, true]);

  await application.run((shell, kept) => {
    const choose = (name: string) => () => kept.chosen.push(name);
    const items = [{ label: "Popped up", click: choose("popup") }];
    shell.menus.popup(kept.window, items, { x: 50, y: 50, onClose: choose("popup closed") });
  });
  await page.getByRole("menuitem", { name: "Popped up" }).click();
  await expect
    .poll(() => application.run((_shell, kept) => kept.chosen))
    .toEqual(["New item", "New item", "shortcut", "popup closed", "popup"]);

  // If the page itself opens a menu, the items' `click` runs in the page.
  const chosen = page.evaluate(
    () =>
      new Promise((resolve) => {
        window.desktopShell.popupMenu([{ label: "In the page", click: () => resolve("clicked") }], { x: 50, y: 50 });
      }),
  );
  await page.getByRole("menuitem", { name: "In the page" }).click();
  expect(await chosen).toBe("clicked");
});

test("a page stays where it is, and opens no other window", async () => {
  const address = page.url();
  await page.getByRole("link", { name: "Away" }).click();
  await page.getByRole("link", { name: "New window" }).click();
  const opened = await page.evaluate(() => {
    location.href = "https://example.com/";
    return window.open("https://example.com/") !== null;
  });
  await page.waitForTimeout(200);
  expect({ opened, address: page.url(), pages: page.context().pages().length }).toEqual({
    opened: false,
    address,
    pages: 1,
  });
});

test("a page that its user closes is asked about like any window, and told again when it must stay", async () => {
  await application.run((shell, kept) => {
    kept.events = [];
    kept.window.on("close", (event: { preventDefault(): void }) => {
      if (kept.events.push("close") === 1) event.preventDefault();
    });
    kept.window.on("closed", () => kept.events.push("closed"));
    shell.app.on("all-windows-closed", () => kept.events.push("all closed"));
  });
  await page.close();
  const again = await pages.openNext(application);
  await again.evaluate(() => window.desktopShell.send("here"));
  await again.close();
  await expect
    .poll(() => application.run((_shell, kept) => kept.events))
    .toEqual(["close", "close", "closed", "all closed"]);
});

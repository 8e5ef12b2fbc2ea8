import { stat } from "node:fs/promises";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import type { ShellDesktop } from "../shell.ts";
import type { ShellLog } from "./ShellLog.ts";
import { hideAddress } from "./hideAddress.ts";
import { runProgram } from "../../node/commands/runProgram.ts";
import { moveToTrash } from "./trash.ts";

/** The Dock listens for this notice of browsers. */
const downloadNotice = `function run([path]) {
  ObjC.import("Foundation");
  $.NSDistributedNotificationCenter.defaultCenter.postNotificationNameObject("com.apple.DownloadFileFinished", path);
}`;

export class Desktop implements ShellDesktop {
  readonly #shellLog: ShellLog;

  constructor(shellLog: ShellLog) {
    this.#shellLog = shellLog;
  }

  async openExternal(url: string, program?: string[]): Promise<void> {
    const { protocol, href, search } = new URL(url);
    if (protocol !== "http:" && protocol !== "https:")
      throw new Error(`Only web addresses are opened, not ${protocol}`);
    // Keys are in the query. Only on Linux can we tell other users' programs from our own.
    const isHidden = process.platform === "linux" && search !== "";
    await this.#shellLog.perform("openExternal", program ? [url, program] : [url], async () => {
      const target = isHidden ? await hideAddress(href) : href;
      await (program ? openWith(program, target) : open(target));
    });
  }

  async openPath(path: string): Promise<void> {
    await this.#shellLog.perform("openPath", [path], async () => {
      await stat(path);
      await open(resolve(path));
    });
  }

  showItemInFolder(path: string): void {
    this.#shellLog
      .perform("showItemInFolder", [path], () => showInFolder(resolve(path)))
      .catch((error: Error) => {
        process.stderr.write(`${path} can't be shown in its folder: ${error.message}\n`);
      });
  }

  async trashItem(path: string): Promise<void> {
    await this.#shellLog.perform("trashItem", [path], () => moveToTrash(resolve(path)));
  }

  async announceDownload(path: string): Promise<void> {
    if (process.platform !== "darwin") return;
    await runProgram("osascript", ["-l", "JavaScript", "-e", downloadNotice, resolve(path)]);
  }
}

/** `target` must be a web address or an absolute path, so that no program takes it for an option. */
async function open(target: string): Promise<void> {
  if (process.platform === "darwin") await runProgram("open", [target]);
  else if (process.platform === "win32") {
    await runProgram("powershell", ["-NoProfile", "-Command", "Start-Process -FilePath $env:TARGET"], {
      env: { TARGET: target },
    });
  } else await runProgram("xdg-open", [target], { mayStay: true });
}

/** `program` is its path or name, followed by its arguments. On macOS, it is an application. */
async function openWith([program = "", ...args]: string[], address: string): Promise<void> {
  if (process.platform === "darwin") await runProgram("open", ["-a", program, address]);
  else if (process.platform === "win32") {
    // Unlike Node, this also finds browsers that are registered only by their name.
    const script = "Start-Process -FilePath $env:PROGRAM -ArgumentList $env:TARGET";
    await runProgram("powershell", ["-NoProfile", "-Command", script], {
      env: { PROGRAM: program, TARGET: [...args, address].join(" ") },
    });
  } else await runProgram(program, [...args, address], { mayStay: true });
}

async function showInFolder(path: string): Promise<void> {
  if (process.platform === "darwin") await runProgram("open", ["-R", path]);
  // The explorer reports a failure even when it succeeded.
  else if (process.platform === "win32") await runProgram("explorer", [`/select,${path}`]).catch(() => undefined);
  else {
    const manager = "org.freedesktop.FileManager1";
    const place = ["--session", "--dest", manager, "--object-path", "/org/freedesktop/FileManager1"];
    const items = JSON.stringify([pathToFileURL(path).href]);
    // Not every file manager can select an item. Then just open its folder.
    await runProgram("gdbus", ["call", ...place, "--method", `${manager}.ShowItems`, items, ""]).catch(() =>
      open(dirname(path)),
    );
  }
}

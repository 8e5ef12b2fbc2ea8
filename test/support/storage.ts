import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import type { AccountRequests } from "../../app/shared/ipc/accountMessages.ts";
import type { BackupRequests } from "../../app/shared/ipc/backupMessages.ts";
import { startStandIns } from "../standIns/startStandIns.ts";
import { rendererApiLoaded } from "./rendererApiLoaded.ts";
import { answerSignIn } from "./answerSignIn.ts";
import type { Orvel } from "./startOrvel.ts";

/** Dropbox, where people sign in as usual, but whose files lie in a folder of this computer. */
export async function startStorage() {
  const outside = await startStandIns("dropbox");
  const folder = await mkdtemp(join(tmpdir(), "storage-"));
  const environment = {
    ...outside.environment,
    RCLONE_CONFIG_DROPBOX_TYPE: "alias",
    RCLONE_CONFIG_DROPBOX_REMOTE: folder,
  };
  return {
    environment,
    folder,
    async [Symbol.asyncDispose]() {
      await outside[Symbol.asyncDispose]();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

type Requests = BackupRequests & Pick<AccountRequests, "dropbox:authenticate">;

/** Asks the main process like a window. */
export async function askLikeWindow<Channel extends keyof Requests>(
  page: Page,
  channel: Channel,
  ...args: Parameters<Requests[Channel]>
): Promise<ReturnType<Requests[Channel]>> {
  await rendererApiLoaded(page);
  const answer: unknown = await page.evaluate(
    async ([name, ...values]) => {
      const { ipcAsync } = window.require("@gettarnwell/orvel/renderer") as {
        ipcAsync: (...values: unknown[]) => Promise<unknown>;
      };
      return await ipcAsync(name, ...values);
    },
    [channel, ...args] as unknown[],
  );
  return answer as ReturnType<Requests[Channel]>;
}

/** Connects Ann's account. Returns its id. */
export async function connectStorage(orvel: Orvel, page: Page): Promise<string> {
  await orvel.answerDialogs([{ act: "openExternal", answer: null }]);
  const connecting = askLikeWindow(page, "dropbox:authenticate");
  const findAddress = async () => (await orvel.acts()).findLast(({ act }) => act === "openExternal")?.args[0];
  let address: unknown;
  while (!(address = await findAddress())) await page.waitForTimeout(20);
  await answerSignIn(page.context().browser()!, address as string, "Allow");
  return (await connecting).id;
}

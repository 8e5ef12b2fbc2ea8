import { simpleSerialize } from "../../../shared/helpers/simpleSerialize.ts";
import type { IpcRequests } from "../../../shared/ipc/messages.ts";
import type { MessageBus, SenderEvent } from "../../../shell/shell.ts";
import { getServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";

/** A channel name only known at run time accepts any handler. A misspelt one accepts none, so it doesn't compile. */
type RequestHandler<Channel extends string> = Channel extends keyof IpcRequests
  ? (
      ...args: Parameters<IpcRequests[Channel]>
    ) => ReturnType<IpcRequests[Channel]> | Promise<ReturnType<IpcRequests[Channel]>>
  : string extends Channel
    ? (...args: never[]) => unknown
    : never;

/** The window creates these channels for each request, so that answers can't be mixed up. */
export interface ReplyChannels {
  successReplyChannel: string;
  errorReplyChannel: string;
}

const logger = orvelLogger.child({ thread: "main", class: "addIpcAsyncListener" });
const handlers = new Map<string, Set<unknown>>();

/** Answers requests that windows send with `ipcAsync`. If the handler fails, the window's call rejects. */
export function addIpcAsyncListener<Channel extends string>(channel: Channel, handler: RequestHandler<Channel>): void {
  const known = handlers.get(channel) ?? new Set();
  if (known.has(handler)) {
    logger.warn(`Duplicate callback appears to be getting added to ${channel}`, {
      stringifiedCallback: String(handler),
    });
  }
  handlers.set(channel, known.add(handler));

  getServiceContainer().services.desktopShell.messages.on(channel, (event, ...[replyChannels, ...args]: unknown[]) => {
    const { successReplyChannel, errorReplyChannel } = Object(replyChannels) as Partial<ReplyChannels>;
    if (!successReplyChannel || !errorReplyChannel) {
      throw new Error(`Missing replyChannels in IPC event to channel: ${channel}. Be sure to use ipcAsync().`);
    }
    const run = handler as (...args: unknown[]) => unknown;
    void answer(channel, () => run(...args), event, { successReplyChannel, errorReplyChannel });
  });
}

/** Rejects requests on channels that have no listener. Otherwise the window would wait forever. */
export function refuseUnknownRequests(messages: MessageBus): void {
  messages.onUnheard((channel, event, [replyChannels]) => {
    const { errorReplyChannel } = Object(replyChannels) as Partial<ReplyChannels>;
    if (errorReplyChannel) event.reply(errorReplyChannel, { message: `Nothing answers requests on ${channel}.` });
  });
}

async function answer(
  channel: string,
  run: () => unknown,
  event: SenderEvent | null,
  { successReplyChannel, errorReplyChannel }: ReplyChannels,
): Promise<void> {
  const startMs = performance.now();
  try {
    const result = simpleSerialize(await run()) ?? null;
    event?.reply(successReplyChannel, result);
  } catch (error) {
    const { message, stack } = Object(error) as Partial<Error>;
    event?.reply(errorReplyChannel, simpleSerialize({ message, stack }));
  }
  logger.debug(`Answered ${channel}`, { durationMs: Math.round(performance.now() - startMs) });
}

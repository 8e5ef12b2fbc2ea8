import type { ReplyChannels } from "../../main/platform/messages/addIpcAsyncListener.ts";
import { simpleSerialize } from "../../shared/helpers/simpleSerialize.ts";
import type { IpcRequests } from "../../shared/ipc/messages.ts";

export type RequestArguments<Channel extends string> = Channel extends keyof IpcRequests
  ? Parameters<IpcRequests[Channel]>
  : string extends Channel
    ? unknown[]
    : never;

type RequestAnswer<Channel extends string> = Channel extends keyof IpcRequests
  ? ReturnType<IpcRequests[Channel]>
  : unknown;

/** An error in the main process, with the request that caused it. */
export class IpcAsyncError extends Error {
  override readonly name = "IpcAsyncError";
  readonly channel: string;
  readonly channelArgs: unknown[];
  readonly messageMain: string | undefined;
  readonly stackMain: string | undefined;

  constructor(channel: string, channelArgs: unknown[], { message, stack }: Partial<Error>) {
    super(
      `The ipcAsync call to channel '${channel}' was rejected with the main thread error:\n\t\t\n\n\t${message}\n\n\n\t\t` +
        "Check out the error props {channel, channelArgs, messageMain, stackMain} for more details.",
    );
    this.channel = channel;
    this.channelArgs = channelArgs;
    this.messageMain = message;
    this.stackMain = stack;
  }
}

/** Sends a request to the main process, where a service answers it with `addIpcAsyncListener`. */
export async function ipcAsync<Channel extends string>(
  channel: Channel,
  ...channelArgs: RequestArguments<Channel>
): Promise<RequestAnswer<Channel>> {
  const plainArgs = simpleSerialize<unknown[]>(channelArgs);
  const call = `${channel}-${crypto.randomUUID().slice(-12)}`;
  const replyChannels: ReplyChannels = {
    successReplyChannel: `${call}-reply`,
    errorReplyChannel: `${call}-reply-error`,
  };

  const { promise, resolve, reject } = Promise.withResolvers<RequestAnswer<Channel>>();
  const fail = (error: Partial<Error>) => reject(new IpcAsyncError(channel, channelArgs, error));
  const { desktopShell } = window;
  const listeners = [
    desktopShell.on(replyChannels.successReplyChannel, (_event, answer: RequestAnswer<Channel>) => resolve(answer)),
    desktopShell.on(replyChannels.errorReplyChannel, (_event, error: Partial<Error>) => fail(error)),
    desktopShell.on("connection-lost", () => fail({ message: "The connection to Orvel was lost." })),
  ];
  try {
    desktopShell.send(channel, replyChannels, ...plainArgs);
  } catch (error) {
    fail(error as Error);
  }
  return await promise.finally(() => {
    for (const stopListening of listeners) stopListening();
  });
}

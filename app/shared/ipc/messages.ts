import type { AppState } from "../types/AppState.ts";
import type { AccountEvents, AccountRequests } from "./accountMessages.ts";
import type { AppEvents, AppRequests } from "./appMessages.ts";
import type { SiteCommands, SiteNews, SiteRequests } from "./siteMessages.ts";
import type { WindowEvents } from "./windowMessages.ts";

// Every message between windows and main process, by its channel. Both sides take their types from here, and add-ons
// may add channels of their own by declaring these interfaces again. Where the service behind a channel is still to
// come, its arguments are `unknown`.

/** Events without an answer, by their arguments. */
export interface IpcEvents extends SiteNews, SiteCommands, WindowEvents, AccountEvents, AppEvents {}

/** Requests with one answer, as the functions that answer them. */
export interface IpcRequests extends SiteRequests, AccountRequests, AppRequests {}

/** Reads during which the window waits. Each costs a person's time, so there are few. */
export interface IpcReads {
  "appStateService:getState": () => AppState;
}

/**
 * The arguments of a declared channel. A name that is only known at run time, such as an add-on's or that of a single
 * reply, takes any; a misspelt one none, so that the compiler finds it.
 */
export type EventArguments<Name extends string> = Name extends keyof IpcEvents
  ? IpcEvents[Name]
  : string extends Name
    ? unknown[]
    : never;

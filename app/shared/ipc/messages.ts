import type { AccountEvents, AccountRequests } from "./accountMessages.ts";
import type { AddonEvents } from "./addonMessages.ts";
import type { AppEvents, AppRequests } from "./appMessages.ts";
import type { BackupEvents, BackupRequests } from "./backupMessages.ts";
import type { ConnectEvents, ConnectRequests } from "./connectMessages.ts";
import type { HostingEvents, HostingRequests } from "./hostingMessages.ts";
import type { LiveLinkEvents, LiveLinkRequests } from "./liveLinkMessages.ts";
import type { SiteCommands, SiteNews, SiteRequests } from "./siteMessages.ts";
import type { WindowEvents } from "./windowMessages.ts";

// All messages between windows and the main process, by channel. Both sides take their types from here, and add-ons can
// extend these interfaces with their own channels.

/** Events, which have no answer, with their arguments. */
export interface IpcEvents
  extends
    SiteNews,
    SiteCommands,
    WindowEvents,
    AccountEvents,
    AppEvents,
    AddonEvents,
    BackupEvents,
    ConnectEvents,
    HostingEvents,
    LiveLinkEvents {}

/** Requests, which have one answer, as the types of the functions that answer them. */
export interface IpcRequests
  extends
    SiteRequests,
    AccountRequests,
    AppRequests,
    BackupRequests,
    ConnectRequests,
    HostingRequests,
    LiveLinkRequests {}

/**
 * The arguments of a declared channel. A name that is only known at run time, such as an add-on's or a reply channel,
 * accepts any arguments. A misspelt name accepts none, so the compiler reports it.
 */
export type EventArguments<Name extends string> = Name extends keyof IpcEvents
  ? IpcEvents[Name]
  : string extends Name
    ? unknown[]
    : never;

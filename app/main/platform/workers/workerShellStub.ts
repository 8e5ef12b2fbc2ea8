import { EventEmitter } from "node:events";
import { Messages } from "../../../shell/main/Messages.ts";

/**
 * Replaces the desktop shell in a worker, so that an add-on's modules can load there too. They can add listeners, but
 * no window ever sends anything. To show something, a worker sends a message to the main process.
 */
export const workerShellStub = { app: new EventEmitter(), messages: new Messages(), Notification: {} };

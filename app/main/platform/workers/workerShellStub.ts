import { EventEmitter } from "node:events";
import { Messages } from "../../../shell/main/Messages.ts";

/**
 * Takes the desktop's place in a worker, so that an add-on's modules load there too: they can listen, but no window
 * ever sends. To show something, a worker sends a message to the main process.
 */
export const workerShellStub = { app: new EventEmitter(), messages: new Messages(), Notification: {} };

import type { AppState } from "../../../shared/types/AppState.ts";

/** In a worker: the application state from the time when the worker was started. In the main process: empty. */
export const workerAppState: Partial<AppState> = {};

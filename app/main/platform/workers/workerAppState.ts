import type { AppState } from "../../../shared/types/AppState.ts";

/** In a worker, what the main process knew when it started the worker. Empty in the main process itself. */
export const workerAppState: Partial<AppState> = {};

import type { LayerCalls, LayerNotices, LayerQuestions } from "../protocol.ts";

/** Connects what the layer draws in a page with the main process. */
export interface LayerConnection {
  /** `withdrawn` fires when nobody waits for the answer any more. The handler must then close what it drew. */
  answerQuestions(handlers: {
    [Name in keyof LayerQuestions]: (
      withdrawn: AbortSignal,
      ...args: Parameters<LayerQuestions[Name]>
    ) => Promise<ReturnType<LayerQuestions[Name]>>;
  }): void;
  onNotices(handlers: LayerNotices): void;
  call<Name extends keyof LayerCalls>(
    name: Name,
    ...args: Parameters<LayerCalls[Name]>
  ): Promise<ReturnType<LayerCalls[Name]>>;
}

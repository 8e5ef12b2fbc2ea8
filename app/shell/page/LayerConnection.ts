import type { LayerCalls, LayerNotices, LayerQuestions } from "../protocol.ts";

/** How what the layer draws in a page speaks with the main process. */
export interface LayerConnection {
  /** `withdrawn` ends a question that nobody waits for any more: close what was drawn. */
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

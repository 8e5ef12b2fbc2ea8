import "../../../../renderer/_styles/base.css";
import type { LayerCalls, LayerNotices, LayerQuestions } from "../../../protocol.ts";
import type { LayerConnection } from "../../LayerConnection.ts";
import { drawLayer } from "../drawLayer.tsx";
import { createFolder, listFolder } from "./folders.ts";

type Handlers = Parameters<LayerConnection["answerQuestions"]>[0];

/** Stands in for the main process. The test controls it with `page.evaluate`. */
class StandInConnection implements LayerConnection {
  #handlers!: Handlers;
  #notices!: LayerNotices;
  readonly #questions = new Map<string, { withdrawal: AbortController; answer: Promise<unknown> }>();
  /** The calls that the layer made to the main process. */
  readonly calls: unknown[][] = [];

  answerQuestions(handlers: Handlers): void {
    this.#handlers = handlers;
  }

  onNotices(handlers: LayerNotices): void {
    this.#notices = handlers;
  }

  async call<Name extends keyof LayerCalls>(
    name: Name,
    ...args: Parameters<LayerCalls[Name]>
  ): Promise<ReturnType<LayerCalls[Name]>> {
    if (name === "listFolder") {
      return (await listFolder(String(args[0]), args[1] === true)) as ReturnType<LayerCalls[Name]>;
    }
    this.calls.push([name, ...args]);
    const answer = name === "createFolder" ? createFolder(String(args[0]), String(args[1])) : undefined;
    return answer as ReturnType<LayerCalls[Name]>;
  }

  ask<Name extends keyof LayerQuestions>(key: string, name: Name, ...args: Parameters<LayerQuestions[Name]>): void {
    const withdrawal = new AbortController();
    const handler = this.#handlers[name] as (withdrawn: AbortSignal, ...args: unknown[]) => Promise<unknown>;
    this.#questions.set(key, { withdrawal, answer: handler(withdrawal.signal, ...args) });
  }

  withdraw(key: string): void {
    this.#questions.get(key)?.withdrawal.abort();
  }

  answerOf(key: string): Promise<unknown> | undefined {
    return this.#questions.get(key)?.answer;
  }

  notice<Name extends keyof LayerNotices>(name: Name, ...args: Parameters<LayerNotices[Name]>): void {
    (this.#notices[name] as (...args: unknown[]) => void)(...args);
  }
}

declare global {
  interface Window {
    layer: StandInConnection;
  }
}

window.layer = new StandInConnection();
drawLayer(window.layer);

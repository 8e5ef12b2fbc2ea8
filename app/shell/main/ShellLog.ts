import { appendFileSync, readFileSync } from "node:fs";

export type Act =
  | "errorBox"
  | "messageBox"
  | "openDialog"
  | "saveDialog"
  | "notification"
  | "openExternal"
  | "openPath"
  | "showItemInFolder"
  | "trashItem"
  | "clipboard";

interface PreparedAnswer {
  act: Act;
  /** A text that one of the arguments must contain. Without it, the answer is for every act of this name. */
  match?: string;
  answer: unknown;
}

/**
 * Carries out what the application visibly does for the user. Tests can have these acts logged in the file `logPath`,
 * as lines of JSON. If the file `answersPath` has an answer for an act, it isn't carried out.
 */
export class ShellLog {
  readonly #logPath: string | undefined;
  readonly #answersPath: string | undefined;

  constructor({ logPath, answersPath }: { logPath?: string; answersPath?: string }) {
    this.#logPath = logPath;
    this.#answersPath = answersPath;
  }

  async perform<Answer>(act: Act, args: unknown[], carryOut: () => Answer | Promise<Answer>): Promise<Answer> {
    if (this.#logPath) appendFileSync(this.#logPath, `${JSON.stringify({ act, args })}\n`);
    const prepared = this.#answersPath && this.#findAnswer(this.#answersPath, act, args);
    return prepared ? (prepared.answer as Answer) : await carryOut();
  }

  #findAnswer(path: string, act: Act, args: unknown[]): PreparedAnswer | undefined {
    const texts = listTexts(args);
    const prepared = JSON.parse(readFileSync(path, "utf8")) as PreparedAnswer[];
    const fits = (match: string | undefined) => match === undefined || texts.some((text) => text.includes(match));
    return prepared.find((each) => each.act === act && fits(each.match));
  }
}

function listTexts(value: unknown): string[] {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(listTexts) : [];
}

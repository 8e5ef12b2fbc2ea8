import type { Answer, ReceivedRequest } from "./StandIn.ts";

/** A blue square. */
const picture = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAgAAAAICAIAAABLbSncAAAAEUlEQVR42mPw6f6KFTEMLQkAxRxzAbkbymoAAAAASUVORK5CYII=",
  "base64",
);

export const sendPicture = (): Answer => ({ headers: { "content-type": "image/png" }, body: picture });

/** Answers as the avatar service does: who has no picture gets a stock one, unless the address asks for an error. */
export function answerAvatar({ query }: ReceivedRequest, hasPicture: boolean): Answer {
  const isErrorWanted = query.get("d") === "404" || query.get("default") === "404";
  return hasPicture || !isErrorWanted ? sendPicture() : { status: 404 };
}

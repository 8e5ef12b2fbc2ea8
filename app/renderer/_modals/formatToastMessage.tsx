import type { ReactNode } from "react";
import type { ToastMessage } from "../../shared/types/ToastRequest.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";

export function formatToastMessage(message: ToastMessage): ReactNode {
  if (typeof message === "string") return message;
  const { url, text } = message.link;
  return (
    <>
      {message.message}{" "}
      <TextButtonExternal inline href={url}>
        {text}
      </TextButtonExternal>
    </>
  );
}

import { useState } from "react";
import { Tooltip } from "../feedback/Tooltip.tsx";
import { TextBase, type TextBaseProps } from "./TextBase.tsx";

/** A paragraph. If `ellipsis` cuts it off, a tooltip shows the full text. */
export function Text(text: Omit<TextBaseProps, "onPointerEnter">) {
  const [isCut, setIsCut] = useState(false);
  if (!text.ellipsis) return <TextBase tag="p" {...text} />;
  return (
    <Tooltip content={text.children} hideTooltip={!isCut}>
      <TextBase
        tag="p"
        {...text}
        onPointerEnter={({ currentTarget }) => setIsCut(currentTarget.scrollWidth > currentTarget.clientWidth)}
      />
    </Tooltip>
  );
}

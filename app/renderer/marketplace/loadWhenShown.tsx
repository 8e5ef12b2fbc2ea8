import type { ComponentType } from "react";
import { useAnswer } from "../hooks/useAnswer.ts";

/**
 * Returns a component whose code is loaded when it is first shown. With React's own `lazy`, the first visit would show
 * an empty page for at least 300 ms.
 */
export function loadWhenShown<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Loaded: ComponentType<Props> | undefined;
  const loadOnce = async () => {
    Loaded = await load();
  };
  return function ShownWhenLoaded(props: Props) {
    const { error } = useAnswer(Loaded ? undefined : "code", loadOnce);
    if (error) throw error;
    return Loaded && <Loaded {...props} />;
  };
}

import type { ComponentType } from "react";
import { whenFirstScreenIsShown } from "../_helpers/firstScreen.ts";
import { useAnswer } from "../_hooks/useAnswer.ts";

/**
 * Returns a component whose code isn't part of the first screen's. It is loaded right after that screen has appeared,
 * or when the component is shown. With React's own `lazy`, a visit before that would show an empty page for at least
 * 300 ms.
 */
export function loadWhenShown<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let Loaded: ComponentType<Props> | undefined;
  const loadOnce = async () => {
    Loaded = await load();
  };
  // A failure is reported when the component is shown, which tries again.
  whenFirstScreenIsShown.then(loadOnce).catch(() => undefined);
  return function ShownWhenLoaded(props: Props) {
    const { error } = useAnswer(Loaded ? undefined : "code", loadOnce);
    if (error) throw error;
    return Loaded && <Loaded {...props} />;
  };
}

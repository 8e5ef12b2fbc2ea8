import { useState } from "react";
import { onFirstClick } from "../_actions/onFirstClick.ts";
import { Button } from "../_components/buttons/Button.tsx";
import type { ButtonProps } from "../_components/buttons/LabelledButton.tsx";
import styles from "./AccountBlock.module.css";

interface ConnectButtonProps extends Pick<ButtonProps, "aria-label" | "children"> {
  /** Lets the user sign in in the browser. Settles when that has ended. */
  onConnect: () => Promise<unknown>;
}

/** Can be pressed again while the user signs in, since they may have closed the browser's page. */
export function ConnectButton({ onConnect, children = "Connect", ...button }: ConnectButtonProps) {
  const [signIn, setSignIn] = useState<Promise<unknown>>();
  const connect = async () => {
    const started = onConnect();
    setSignIn(started);
    await started.finally(() => setSignIn((latest) => (latest === started ? undefined : latest)));
  };

  return (
    <>
      {signIn && <span className={styles.note}>Waiting for your browser…</span>}
      <Button {...button} onClick={onFirstClick(() => void connect())}>
        {children}
      </Button>
    </>
  );
}

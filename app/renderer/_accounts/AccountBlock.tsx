import type { ReactNode } from "react";
import styles from "./AccountBlock.module.css";

interface AccountBlockProps {
  id?: string;
  className?: string | undefined;
  /** The picture and the name of the service. */
  logo: ReactNode;
  /** What can be done there, at the right end. */
  actions?: ReactNode;
  /** An `AccountLine` for each account. */
  children?: ReactNode;
}

/** A service on which people have accounts. Blocks that follow each other are separated by lines. */
export function AccountBlock({ id, className = "", logo, actions, children }: AccountBlockProps) {
  return (
    <div id={id} className={`${styles.block} ${className}`}>
      <div className={styles.head}>
        <span className={styles.logo}>{logo}</span>
        {actions}
      </div>
      {children}
    </div>
  );
}

export function AccountLine({ children }: { children: ReactNode }) {
  return <div className={styles.account}>{children}</div>;
}

import { useLayoutEffect, useRef, useState, type ReactNode } from "react";
import styles from "./areas.module.css";

/** Renders its children in the opposite theme of the page, so that they stand out. */
export function InvertedTheme({ children }: { children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const [theme, setTheme] = useState<"light" | "dark">("dark");

  useLayoutEffect(() => {
    const follow = () => {
      const around = area.current?.parentElement;
      if (around) setTheme(getComputedStyle(around).colorScheme === "dark" ? "light" : "dark");
    };
    follow();
    // The user may change the theme at any time.
    const observer = new MutationObserver(follow);
    observer.observe(document.documentElement, { attributeFilter: ["class"] });
    return () => observer.disconnect();
  }, []);

  return (
    <div ref={area} className={`theme--${theme} ${styles.inverted}`}>
      {children}
    </div>
  );
}

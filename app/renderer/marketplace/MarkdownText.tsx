import { Markdown, type MarkdownToJSX } from "markdown-to-jsx/react";
import { type ComponentProps, createElement, Fragment, type Key, type ReactNode } from "react";
import { isWebAddress } from "../../shared/helpers/isWebAddress.ts";
import styles from "./MarkdownText.module.css";

/**
 * Shows Markdown that anyone may have written, in a window that can do everything that the application can. So HTML
 * stays text, links lead only to the web, and pictures come only over a secure connection.
 */
export function MarkdownText({ children }: { children: string }) {
  return (
    <div className={styles.text}>
      <Markdown options={options}>{children}</Markdown>
    </div>
  );
}

const options: MarkdownToJSX.Options = {
  disableParsingRawHTML: true,
  forceBlock: true,
  wrapper: Fragment,
  createElement: (tag, props, ...children) => {
    // The page's own elements could have the same ids.
    const { id: _id, ...rest } = props as ComponentProps<"a"> & ComponentProps<"img"> & { key?: Key };
    const asText = (...content: ReactNode[]) => createElement(Fragment, { key: rest.key }, ...content);
    if (tag === "a" && !isWebAddress(rest.href)) return asText(...(children as ReactNode[]));
    if (tag === "img" && !rest.src?.startsWith("https://")) return asText(rest.alt);
    return createElement(typeof tag === "string" ? lowerHeading(tag) : tag, rest, ...(children as ReactNode[]));
  },
};

/** The page itself has the only heading of the first level. */
function lowerHeading(tag: string): string {
  return tag.replace(/^h([1-5])$/, (_tag, level) => `h${Number(level) + 1}`);
}

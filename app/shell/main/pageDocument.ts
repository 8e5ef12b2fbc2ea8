import { escapeHtml } from "../../shared/helpers/escapeHtml.ts";
import { PAGE_START_ID, type PageStart } from "../protocol.ts";

export interface PageDocument {
  title: string;
  documentClass: string;
  backgroundColor: string;
  /** The addresses of the scripts that run before the page's own. */
  scripts: string[];
  start: PageStart;
}

/** Adds what a built page needs to draw itself at once. It comes first, as browsers use the first of two titles. */
export function completeDocument(html: string, page: PageDocument): string {
  const { title, documentClass, backgroundColor, scripts, start } = page;
  const json = JSON.stringify(start).replaceAll("<", "\\u003c");
  const head = [
    `<title>${escapeHtml(title)}</title>`,
    `<style>html { background-color: ${backgroundColor.replace(/[^#\w(),.% -]/g, "")}; }</style>`,
    `<script type="application/json" id="${PAGE_START_ID}">${json}</script>`,
    ...scripts.map((address) => `<script defer src="${encodeAddress(address)}"></script>`),
  ];
  return html
    .replace(/<html(?=[\s>])/i, () => `<html class="${escapeHtml(documentClass)}"`)
    .replace(/<head(\s[^>]*)?>/i, (tag) => tag + head.join(""));
}

/** The result has no characters that are special in HTML. */
function encodeAddress(path: string): string {
  return path.split("/").map(encodeURIComponent).join("/");
}

/**
 * Scripts come only from the application. Without `allow-popups`, the page can't open another window in any way. Pages
 * may show and request things from sites on this machine and from services outside.
 */
export const pageHeaders = {
  "Content-Security-Policy": [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    "font-src 'self' data:",
    "img-src 'self' data: blob: http: https:",
    "media-src 'self' blob:",
    "connect-src 'self' https: http://127.0.0.1:* ws://127.0.0.1:*",
    "frame-src https: http://127.0.0.1:*",
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads",
  ].join("; "),
  "Cross-Origin-Resource-Policy": "same-origin",
  "Referrer-Policy": "no-referrer",
  "X-Content-Type-Options": "nosniff",
  "Cache-Control": "no-store",
};

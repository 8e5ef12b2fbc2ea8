import { createHash } from "node:crypto";
import type { ServerResponse } from "node:http";
import { describeReason } from "../../../node/describeReason.ts";
import { escapeHtml } from "../../../shared/helpers/escapeHtml.ts";

// The browser has none of the application's styles any more when it draws this.
const style = `
  body { display: grid; place-items: center; min-height: 100vh; margin: 0; color-scheme: light dark;
    font: 14px/20px system-ui, sans-serif; color: light-dark(#1a1e1e, #eceeee); background: light-dark(#f5f7f7, #1f2020) }
  main { box-sizing: border-box; width: min(420px, 100vw); padding: 24px; border-radius: 10px; overflow-wrap: anywhere;
    background: light-dark(#fff, #303232) }
  header { display: flex; align-items: center; gap: 8px; font-weight: 560 }
  h1 { margin: 24px 0 8px; font-size: 20px; line-height: 28px }
  p { margin: 8px 0 0; color: light-dark(#576060, #a6adad) }
  a { color: inherit }`;

const mark = `<svg width="20" height="20" viewBox="0 0 20 20" fill="none" aria-hidden="true"><path d="M10.6 3.9A7 7 0 1 0 16.1 9.4"
  stroke="currentColor" stroke-width="2.5" stroke-linecap="round"/><circle cx="15.9" cy="4.1" r="2.9" fill="#43c982"/></svg>`;

/** Tells the user in the browser how the sign-in to the service has ended. */
export function showResultPage(response: ServerResponse, service: string, failure?: unknown): void {
  const [title, ...paragraphs] = failure
    ? [
        "Authorization failed",
        `Error: ${describeReason(failure)}`,
        "Try closing this window and logging in again from Orvel.",
      ]
    : ["Success! Authorization complete", "You can close this window."];
  sendPage(response, service, title!, paragraphs.map((text) => `<p>${escapeHtml(text)}</p>`).join("\n  "));
}

/** Tells the user that the sign-in has succeeded. Soon after, the link leads them back to the application. */
export function showReturnPage(response: ServerResponse, service: string, link: string): void {
  const content = `<p>We’re sending you back to Orvel now, which will just take a second. You can close this window once Orvel has refreshed.</p>
  <p>Orvel didn’t launch? <a href="${escapeHtml(link)}">Try again</a></p>`;
  const script = `onload = () => setTimeout(() => document.querySelector("a").click(), 1500);`;
  sendPage(response, service, `Success! Your ${service} account is connected to Orvel`, content, script);
}

function sendPage(response: ServerResponse, service: string, title: string, content: string, script = ""): void {
  const policy = ["default-src 'none'", "style-src 'unsafe-inline'"];
  if (script) policy.push(`script-src 'sha256-${createHash("sha256").update(script).digest("base64")}'`);
  response.writeHead(200, {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy": policy.join("; "),
  });
  response.end(`<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Orvel</title>
<style>${style}</style>
<main>
  <header>${mark} Orvel + ${escapeHtml(service)}</header>
  <h1>${escapeHtml(title)}</h1>
  ${content}
</main>
${script && `<script>${script}</script>`}`);
}

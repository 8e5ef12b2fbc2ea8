import { readFile } from "node:fs/promises";
import type { IncomingMessage, Server, ServerResponse } from "node:http";
import { join } from "node:path";
import { isOwnClient } from "../../../app/node/isOwnClient.ts";
import { createServer } from "../../../app/node/nodeHttp.ts";
import { type Answer, answerWithMails } from "./answerWithMails.ts";
import type { MailStore } from "./MailStore.ts";

const webFolder = join(import.meta.dirname, "..", "web");
const webFiles: Record<string, [name: string, type: string]> = {
  "/": ["index.html", "text/html; charset=utf-8"],
  "/theme.js": ["theme.js", "text/javascript; charset=utf-8"],
  "/page.js": ["page.js", "text/javascript; charset=utf-8"],
  "/page.css": ["page.css", "text/css; charset=utf-8"],
  "/tokens.css": ["tokens.css", "text/css; charset=utf-8"],
  "/icon.svg": ["icon.svg", "image/svg+xml"],
  "/text.woff2": ["text.woff2", "font/woff2"],
  "/code.woff2": ["code.woff2", "font/woff2"],
};

const safeHeaders = {
  "Cache-Control": "no-store",
  "Content-Security-Policy": "default-src 'self'; base-uri 'none'; form-action 'none'; frame-ancestors 'none'",
  "Cross-Origin-Resource-Policy": "same-origin",
  "Referrer-Policy": "no-referrer",
  "X-Content-Type-Options": "nosniff",
};

/** Shows the mails in a browser, and returns them to tools at `/mails`. */
export function createMailPages(store: MailStore): Server {
  return createServer((request, response) => {
    if (!isMeantForUs(request) || !isOwnClient(request.socket)) {
      response.writeHead(403).end();
    } else if (request.url === "/changes") {
      tellChanges(store, response);
    } else {
      answer(store, request).then(
        ({ status = 200, headers, body }) => response.writeHead(status, { ...safeHeaders, ...headers }).end(body),
        (error: unknown) => {
          process.stderr.write(`${request.url} could not be answered: ${String(error)}\n`);
          response.writeHead(500).end();
        },
      );
    }
  });
}

/** Prevents DNS rebinding, where a page from elsewhere reads the mails through its own domain. */
function isMeantForUs({ headers, socket }: IncomingMessage): boolean {
  return [`localhost:${socket.localPort}`, `127.0.0.1:${socket.localPort}`].includes(headers.host ?? "");
}

/** Sends an event immediately and after each change. */
function tellChanges(store: MailStore, response: ServerResponse): void {
  response.writeHead(200, { ...safeHeaders, "Content-Type": "text/event-stream" });
  const tell = () => response.write("data:\n\n");
  tell();
  store.on("change", tell);
  response.on("close", () => store.off("change", tell));
}

async function answer(store: MailStore, { method = "", url = "" }: IncomingMessage): Promise<Answer> {
  if (/^\/mails(\/|$)/.test(url)) return await answerWithMails(store, method, url);
  const file = Object.hasOwn(webFiles, url) && webFiles[url];
  if (!file || method !== "GET") return { status: 404 };
  const [name, type] = file;
  return { headers: { "Content-Type": type }, body: await readFile(join(webFolder, name)) };
}

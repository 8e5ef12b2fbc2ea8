import { randomBytes, timingSafeEqual } from "node:crypto";
import { once } from "node:events";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { extname, resolve, sep } from "node:path";
import type { Duplex } from "node:stream";
import type { WebSocketServer } from "ws";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { createServer } from "../../node/nodeHttp.ts";
import { maxMessageBytes, socketEnds, type SyncAnswer, type SyncRequest } from "../protocol.ts";
import type { AppWindow } from "./AppWindow.ts";
import { isMessage, type Page } from "./Page.ts";
import { completeDocument, pageHeaders, type PageDocument } from "./pageDocument.ts";

const COOKIE = "window";

const contentTypes: Record<string, string> = {
  ".css": "text/css; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".jpg": "image/jpeg",
  ".js": "text/javascript; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain; charset=utf-8",
  ".webp": "image/webp",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
};

/** What the server needs to know about the content of the windows. */
export interface PageSource {
  describe(window: AppWindow): Omit<PageDocument, "start"> & { start: Omit<PageDocument["start"], "page"> };
  answerNow(window: AppWindow, page: Page, ask: SyncRequest["ask"]): SyncAnswer;
  /** Files that are not part of the built pages. Returns null if there is no such file. */
  readFile(address: string): Promise<Buffer | string | null>;
}

class Refusal extends Error {
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

/**
 * Serves the windows' pages and messages. Only windows may use it: whoever can talk to it can do all that the
 * application can. Each window has its own path (`/w/<place>/`) and a secret in a cookie for this path only.
 */
export class PageServer {
  readonly #pagesPath: string;
  readonly #source: PageSource;
  readonly #server = createServer((request, response) => void this.#serve(request, response));
  readonly #windows = new Map<string, AppWindow>();
  /** Each ticket lets one browser in, once. */
  readonly #tickets = new Map<string, AppWindow>();
  #listening: Promise<void> | null = null;
  #host = "";

  constructor(pagesPath: string, source: PageSource) {
    this.#pagesPath = resolve(pagesPath);
    this.#source = source;
  }

  listen(): Promise<void> {
    this.#listening ??= this.#listen();
    return this.#listening;
  }

  get origin(): string {
    return `http://${this.#host}`;
  }

  admit(window: AppWindow): void {
    this.#windows.set(window.place, window);
  }

  forget(window: AppWindow): void {
    this.#windows.delete(window.place);
    for (const [ticket, owner] of this.#tickets) if (owner === window) this.#tickets.delete(ticket);
  }

  /** This address works in a browser that has the cookie. Desktops tell by its path whose window it is, so all windows have the same. */
  getAddress(window: AppWindow): string {
    return `${this.origin}/open?${window.place}`;
  }

  /** This address works in any browser on this machine, but only once. */
  createTicketAddress(window: AppWindow): string {
    const ticket = randomBytes(32).toString("base64url");
    this.#tickets.set(ticket, window);
    return `${this.origin}/w/${window.place}/open?ticket=${ticket}`;
  }

  getCookie(window: AppWindow) {
    return { name: COOKIE, value: window.secret, path: `/w/${window.place}/` };
  }

  async #listen(): Promise<void> {
    this.#server.listen(0, "127.0.0.1");
    await once(this.#server, "listening");
    this.#host = `127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
    // Loading this takes longer than the rest of the desktop layer. By now, the browser is starting.
    const { WebSocketServer } = await import("ws");
    const sockets = new WebSocketServer({
      noServer: true,
      maxPayload: maxMessageBytes,
      // If messages that arrive together were handled in one go, what the second one sets off would overtake the first one's answer.
      allowSynchronousEvents: false,
    });
    this.#server.on("upgrade", (request, socket, head) => this.#upgrade(sockets, request, socket, head));
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      await this.#answer(request, response);
    } catch (error) {
      const { status, message } =
        error instanceof Refusal ? error : new Refusal(500, error instanceof Error ? error.message : String(error));
      response.writeHead(status, { ...pageHeaders, "Content-Type": contentTypes[".txt"] }).end(message);
      // Read the rest of the body, even though nobody needs it. Otherwise the client may never read the answer.
      request.resume();
    }
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { window, name, query } = this.#check(request);
    if (name === "sync") {
      if (request.method !== "POST") throw new Refusal(405, "Messages are posted.");
      this.#checkOrigin(request);
      // Serialise before sending the headers, so that a value that JSON can't hold still becomes an error response.
      const answer = JSON.stringify(await this.#answerNow(window, await readJson(request)));
      response.writeHead(200, { ...pageHeaders, "Content-Type": contentTypes[".json"] }).end(answer);
      return;
    }
    if (request.method !== "GET") throw new Refusal(405, "Pages are only read.");
    if (name === "open") {
      await window.whenOpened;
      const cookie = query.has("ticket") && {
        "Set-Cookie": `${COOKIE}=${window.secret}; Path=/w/${window.place}/; HttpOnly; SameSite=Strict`,
      };
      const page = `/w/${window.place}/${window.options.page}.html`;
      response.writeHead(303, { ...pageHeaders, ...cookie, Location: page }).end();
      return;
    }
    const file = await this.#readFile(name);
    const content = name === `${window.options.page}.html` ? this.#completePage(window, file.toString()) : file;
    const headers = { ...pageHeaders, "Content-Type": contentTypes[extname(name)] ?? "application/octet-stream" };
    response.writeHead(200, headers).end(content);
  }

  #completePage(window: AppWindow, html: string): string {
    const page = window.startPage();
    const { start, ...document } = this.#source.describe(window);
    return completeDocument(html, { ...document, start: { ...start, page: page.id } });
  }

  async #answerNow(window: AppWindow, body: unknown): Promise<SyncAnswer> {
    const { page: id, sentCount, unsent, ask } = body as SyncRequest;
    const page = window.findPage(id);
    if (!page) throw new Refusal(409, "Another page took the place of this one.");
    if (!Array.isArray(unsent) || !unsent.every(isMessage)) throw new Refusal(400, "These are no messages.");
    await page.whenReceived(sentCount - unsent.length);
    for (const message of unsent) page.receive(message);
    return this.#source.answerNow(window, page, ask);
  }

  #upgrade(sockets: WebSocketServer, request: IncomingMessage, socket: Duplex, head: Buffer): void {
    try {
      const { window, name, query } = this.#check(request);
      this.#checkOrigin(request);
      if (name !== "socket") throw new Refusal(404, "There is nothing to connect to.");
      sockets.handleUpgrade(request, socket, head, (connection) => {
        sockets.emit("connection", connection, request);
        const page = window.findPage(Number(query.get("page")));
        if (!page) return connection.close(socketEnds.replaced);
        page.connect(connection, { sent: Number(query.get("sent")), received: Number(query.get("received")) });
      });
    } catch (error) {
      const { status, message } = error instanceof Refusal ? error : new Refusal(500, String(error));
      socket.on("error", () => undefined);
      socket.end(
        `HTTP/1.1 ${status} Refused\r\nConnection: close\r\nContent-Length: ${Buffer.byteLength(message)}\r\n\r\n${message}`,
      );
    }
  }

  /** Finds the window that the request is for, and checks that the request may use it. */
  #check(request: IncomingMessage): { window: AppWindow; name: string; query: URLSearchParams } {
    // Prevents DNS rebinding, where a page from outside reaches this server through a host name of its own.
    if (request.headers.host !== this.#host) throw new Refusal(403, "This server has another name.");
    const url = request.url?.replace(/^\/open\?(\w+)$/, "/w/$1/open") ?? "";
    const [, place, name, query] = /^\/w\/(\w+)\/([^?]*)\??(.*)$/.exec(url) ?? [];
    const window = this.#windows.get(place ?? "");
    if (!window || name === undefined) throw new Refusal(404, "There is nothing here.");
    const parameters = new URLSearchParams(query);
    const ticket = name === "open" ? parameters.get("ticket") : null;
    // Without a ticket, this only leads to the page. The browser may ask for it before it has the cookie.
    if (name === "open" && ticket === null) return { window, name, query: parameters };
    if (!hasSecret(request, window.secret) && (ticket === null || !this.#redeem(ticket, window))) {
      throw new Refusal(401, "Only the application opens its windows, and each address that it gives works once.");
    }
    return { window, name, query: parameters };
  }

  #checkOrigin(request: IncomingMessage): void {
    if (request.headers.origin !== this.origin) throw new Refusal(403, "Pages from elsewhere have no access.");
  }

  #redeem(ticket: string, window: AppWindow): boolean {
    const found = [...this.#tickets].find(([each, owner]) => owner === window && isSame(each, ticket));
    return found !== undefined && this.#tickets.delete(found[0]);
  }

  async #readFile(name: string): Promise<Buffer | string> {
    try {
      const address = decodeURIComponent(name);
      const served = await this.#source.readFile(address);
      if (served !== null) return served;
      const path = resolve(this.#pagesPath, address);
      if (path.startsWith(this.#pagesPath + sep)) return await readFile(path);
    } catch (error) {
      const isAbsent =
        error instanceof URIError || hasCode(error, "ENOENT", "EISDIR", "ENOTDIR", "ERR_INVALID_ARG_VALUE");
      if (!isAbsent) throw error;
    }
    throw new Refusal(404, "There is no such file.");
  }
}

function hasSecret(request: IncomingMessage, secret: string): boolean {
  const cookies = (request.headers.cookie ?? "").split(/; ?/);
  return cookies.some((cookie) => isSame(cookie, `${COOKIE}=${secret}`));
}

function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}

async function readJson(request: IncomingMessage): Promise<unknown> {
  const tooLarge = new Refusal(413, "This message is too large.");
  if (Number(request.headers["content-length"]) > maxMessageBytes) throw tooLarge;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > maxMessageBytes) throw tooLarge;
    chunks.push(chunk);
  }
  try {
    const value: unknown = JSON.parse(Buffer.concat(chunks).toString());
    if (typeof value === "object" && value !== null) return value;
  } catch {
    // The error below covers this.
  }
  throw new Refusal(400, "This message is not JSON.");
}

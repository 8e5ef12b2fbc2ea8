import type { OutgoingHttpHeaders } from "node:http";
import type { Attachment, Email } from "postal-mime";
import type { MailStore } from "./MailStore.ts";
import { type MailDetails, parseMail } from "./parseMail.ts";

export interface Answer {
  /** 200 by default. */
  status?: number;
  headers?: OutgoingHttpHeaders;
  body?: string | Uint8Array;
}

/**
 * `/mails` lists the mails and `/mails/<id>` returns one with its text. Below that are its `html`, its `source` and its
 * `attachments/<number>`. DELETE works for `/mails` and `/mails/<id>`.
 */
export async function answerWithMails(store: MailStore, method: string, url: string): Promise<Answer> {
  const [, , id, part, number] = url.split("/");
  if (method === "DELETE" && !part) {
    await store.remove(id ? [id] : undefined);
    return { status: 204 };
  }
  if (method !== "GET") return { status: 405 };
  if (!id) return json(store.list());
  const raw = await store.read(id);
  if (!raw) return { status: 404 };
  if (part === "source") return { headers: { "Content-Type": "text/plain; charset=utf-8" }, body: raw };

  const mail = await parseMail(raw);
  if (part === "html") return showHtml(mail);
  if (part === "attachments") return download(mail.attachments[Number(number)]);
  const details: MailDetails = { ...store.get(id)!, text: mail.text, html: mail.html };
  return part ? { status: 404 } : json(details);
}

function json(value: unknown): Answer {
  return { headers: { "Content-Type": "application/json" }, body: JSON.stringify(value) };
}

/** Shows a mail's HTML as a page that can load images and open links, but can't run scripts or reach our pages. */
function showHtml({ html = "", attachments }: Email): Answer {
  const policy = [
    "sandbox allow-popups allow-popups-to-escape-sandbox",
    "default-src 'none'",
    "img-src data: http: https:",
    "font-src data: http: https:",
    "style-src 'unsafe-inline' http: https:",
    "frame-ancestors 'self'",
  ];
  const headers = { "Content-Type": "text/html; charset=utf-8", "Content-Security-Policy": policy.join("; ") };
  // Insert the images that came with the mail.
  const withPictures = html.replace(/\bcid:([^\s"'<>)]+)/gi, (reference, id: string) => {
    const picture = attachments.find(({ contentId }) => contentId?.replace(/^<|>$/g, "") === id);
    return picture ? `data:${picture.mimeType};base64,${toBuffer(picture).toString("base64")}` : reference;
  });
  return { headers, body: `<!doctype html><base target="_blank">${withPictures}` };
}

function download(attachment: Attachment | undefined): Answer {
  if (!attachment) return { status: 404 };
  const name = encodeURIComponent((attachment.filename ?? "attachment").toWellFormed()).replaceAll("'", "%27");
  const headers = {
    "Content-Type": "application/octet-stream",
    "Content-Disposition": `attachment; filename*=UTF-8''${name}`,
  };
  return { headers, body: toBuffer(attachment) };
}

function toBuffer({ content }: Attachment): Buffer {
  return Buffer.from(content as ArrayBuffer);
}

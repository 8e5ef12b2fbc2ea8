import type { Address, Email } from "postal-mime";
import type { Envelope } from "./createMailReceiver.ts";

/** What the list shows of each mail. */
export interface MailSummary {
  id: string;
  receivedAt: string;
  /** Addresses are written as in mails: with the name first, if there is one. */
  from: string;
  /** Contact forms name the visitor here. */
  replyTo?: string[];
  to: string[];
  cc: string[];
  /** Includes those who got the mail without being named in it. */
  bcc: string[];
  subject: string;
  sizeBytes: number;
  attachments: { name: string; type: string; sizeBytes: number }[];
}

/** Everything about a mail except its attachments, which are downloaded one by one. */
export interface MailDetails extends MailSummary {
  text?: string;
  html?: string;
}

/** If a mail can't be parsed, it has no subject and no content. Its source can still be read. */
export async function parseMail(raw: Buffer): Promise<Email> {
  // Loaded with the first mail, because this program starts together with the site's database and takes time from it.
  const { default: PostalMime } = await import("postal-mime");
  try {
    return await PostalMime.parse(raw, { attachmentEncoding: "arraybuffer" });
  } catch {
    return { headers: [], headerLines: [], attachments: [] };
  }
}

export async function describeMail(id: string, raw: Buffer, envelope: Envelope): Promise<MailSummary> {
  const { from, replyTo, to, cc, bcc, subject = "", attachments } = await parseMail(raw);
  const named = [to, cc, bcc].flatMap(listAddresses).map(({ address }) => address.toLowerCase());
  const unnamed = envelope.recipients.filter((address) => !named.includes(address.toLowerCase()));
  return {
    id,
    receivedAt: new Date().toISOString(),
    from: formatAddresses(from && [from])[0] ?? envelope.from,
    replyTo: formatAddresses(replyTo),
    to: formatAddresses(to),
    cc: formatAddresses(cc),
    bcc: [...formatAddresses(bcc), ...unnamed],
    subject,
    sizeBytes: raw.length,
    attachments: attachments.map(({ filename, mimeType, content }) => ({
      name: filename ?? "Unnamed",
      type: mimeType,
      sizeBytes: (content as ArrayBuffer).byteLength,
    })),
  };
}

function listAddresses(addresses: Address[] = []) {
  return addresses.flatMap((each) => each.group ?? [each]);
}

function formatAddresses(addresses?: Address[]): string[] {
  return listAddresses(addresses).map(({ name, address }) => (name ? `${name} <${address}>` : address));
}

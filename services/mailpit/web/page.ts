import type { MailDetails, MailSummary } from "../lib/parseMail.ts";

const find = <Found extends HTMLElement>(id: string) => document.getElementById(id) as Found;
const views = { html: find<HTMLIFrameElement>("html"), text: find("text") };
type View = keyof typeof views;

let mails: MailSummary[] = [];
let shownId: string | undefined;

const changes = new EventSource("/changes");
changes.onopen = () => showStopped(false);
changes.onerror = () => showStopped(true);
changes.onmessage = () => void showList();
// Requests only fail if the server has stopped.
window.addEventListener("unhandledrejection", () => showStopped(true));
window.addEventListener("hashchange", () => void showMail());
find("delete").addEventListener("click", () => void fetch(`/mails/${shownId}`, { method: "DELETE" }));
find("show-html").addEventListener("click", () => showView("html"));
find("show-text").addEventListener("click", () => showView("text"));

const question = find<HTMLDialogElement>("question");
find("delete-all").addEventListener("click", () => question.showModal());
question.addEventListener("close", () => {
  if (question.returnValue === "delete") void fetch("/mails", { method: "DELETE" });
  question.returnValue = "";
});

function showStopped(isStopped: boolean): void {
  find("stopped").hidden = !isStopped;
}

async function showList(): Promise<void> {
  mails = (await (await fetch("/mails")).json()) as MailSummary[];
  const focused = document.activeElement as HTMLAnchorElement | null;
  find("list").replaceChildren(...mails.map(createRow));
  // The rows were replaced, so set the focus again.
  if (focused?.hash) document.querySelector<HTMLElement>(`#list [href="${focused.hash}"]`)?.focus();
  find("delete-all").hidden = mails.length === 0;
  await showMail();
}

function createRow({ id, subject, to, bcc, receivedAt }: MailSummary): HTMLElement {
  const link = Object.assign(document.createElement("a"), { href: `#${id}` });
  link.append(
    createText("strong", subject || "No subject"),
    createText("time", formatTime(receivedAt)),
    createText("span", [...to, ...bcc].join(", ")),
  );
  const row = document.createElement("li");
  row.append(link);
  return row;
}

/** Shows the mail that the address names, or else the newest. */
async function showMail(): Promise<void> {
  const mail = mails.find(({ id }) => `#${id}` === location.hash) ?? mails[0];
  find("empty").hidden = Boolean(mail);
  find("mail").hidden = !mail;
  for (const link of document.querySelectorAll<HTMLAnchorElement>("#list a")) {
    link.ariaCurrent = String(link.hash === `#${mail?.id}`);
  }
  if (mail?.id === shownId) return;
  shownId = mail?.id;
  if (!mail) return;
  // Keeps this mail open when newer ones arrive.
  history.replaceState(null, "", `#${mail.id}`);
  const { text = "", html } = (await (await fetch(`/mails/${mail.id}`)).json()) as MailDetails;
  if (mail.id !== shownId) return;

  find("subject").textContent = mail.subject || "No subject";
  find("facts").replaceChildren(...listFacts(mail));
  find<HTMLAnchorElement>("source").href = `/mails/${mail.id}/source`;
  views.html.src = html ? `/mails/${mail.id}/html` : "about:blank";
  views.text.replaceChildren(...linkAddresses(text));
  find("show-html").hidden = !html;
  find("show-text").hidden = !text && Boolean(html);
  showView(html ? "html" : "text");
}

function showView(shown: View): void {
  for (const name of Object.keys(views) as View[]) {
    views[name].hidden = name !== shown;
    find(`show-${name}`).ariaSelected = String(name === shown);
  }
}

function listFacts({ id, from, replyTo = [], to, cc, bcc, receivedAt, attachments }: MailSummary): HTMLElement[] {
  const links = attachments.map(({ name, sizeBytes }, index) => {
    const href = `/mails/${id}/attachments/${index}`;
    return Object.assign(createText("a", `${name} (${formatSize(sizeBytes)})`), { href });
  });
  const facts: [name: string, values: (string | HTMLElement)[]][] = [
    ["From", [from]],
    ["Reply to", [replyTo.join(", ")]],
    ["To", [to.join(", ")]],
    ["Cc", [cc.join(", ")]],
    ["Bcc", [bcc.join(", ")]],
    ["Received", [new Date(receivedAt).toLocaleString()]],
    ["Attachments", links],
  ];
  return facts
    .filter(([, values]) => values.some(Boolean))
    .flatMap(([name, values]) => {
      const value = document.createElement("dd");
      value.append(...values);
      return [createText("dt", name), value];
    });
}

function createText(tag: string, text: string): HTMLElement {
  return Object.assign(document.createElement(tag), { textContent: text });
}

/** Makes links clickable, such as the one for setting a new password. */
function linkAddresses(text: string): (string | HTMLElement)[] {
  return text.split(/(https?:\/\/[^\s<>"]+)/).map((part, index) => {
    if (index % 2 === 0) return part;
    return Object.assign(createText("a", part), { href: part, target: "_blank", rel: "noreferrer" });
  });
}

function formatTime(time: string): string {
  const date = new Date(time);
  const isToday = date.toDateString() === new Date().toDateString();
  return isToday
    ? date.toLocaleTimeString([], { hour: "numeric", minute: "2-digit" })
    : date.toLocaleDateString([], { month: "short", day: "numeric" });
}

function formatSize(bytes: number): string {
  return bytes < 1_000_000 ? `${Math.ceil(bytes / 1000)} KB` : `${(bytes / 1_000_000).toFixed(1)} MB`;
}

import type { Answer } from "./StandIn.ts";

const marks: Record<string, string> = { "&": "&amp;", "<": "&lt;", ">": "&gt;", '"': "&quot;" };

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (mark) => marks[mark]!);
}

/** The content is markup, the title is text. */
export function sendPage(title: string, content = "", status = 200): Answer {
  const heading = escapeHtml(title);
  return {
    status,
    headers: { "content-type": "text/html; charset=utf-8" },
    body: `<!doctype html><title>${heading}</title><body style="font: 16px sans-serif; margin: 3em"><h1>${heading}</h1>${content}`,
  };
}

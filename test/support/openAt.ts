import { type Dispatcher, request } from "undici";

export interface Page {
  status: number;
  headers: Dispatcher.ResponseData["headers"];
  text: string;
}

/**
 * Asks a web server of this machine for a page, as a browser does that finds the domain there. A form is sent like that
 * of a page.
 */
export async function openAt(port: number, url: string, form?: Record<string, string>): Promise<Page> {
  const { host, pathname, search } = new URL(url);
  const { statusCode, headers, body } = await request(`http://127.0.0.1:${port}${pathname}${search}`, {
    method: form ? "POST" : "GET",
    headers: { host, ...(form && { "content-type": "application/x-www-form-urlencoded" }) },
    body: form && new URLSearchParams(form).toString(),
  });
  return { status: statusCode, headers, text: await body.text() };
}

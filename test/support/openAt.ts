import { type Dispatcher, request } from "undici";

export interface Page {
  status: number;
  headers: Dispatcher.ResponseData["headers"];
  text: string;
}

/**
 * Requests a page from a web server on this machine, like a browser that finds the domain there. `form` is sent like an
 * HTML form.
 */
export async function openAt(
  port: number,
  url: string,
  form?: Record<string, string>,
  moreHeaders?: Record<string, string>,
): Promise<Page> {
  const { host, pathname, search } = new URL(url);
  const { statusCode, headers, body } = await request(`http://127.0.0.1:${port}${pathname}${search}`, {
    method: form ? "POST" : "GET",
    headers: { host, ...moreHeaders, ...(form && { "content-type": "application/x-www-form-urlencoded" }) },
    body: form && new URLSearchParams(form).toString(),
  });
  return { status: statusCode, headers, text: await body.text() };
}

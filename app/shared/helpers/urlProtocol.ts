export function stripProtocol(url: string): string {
  return url.replace(/https?:\/\//g, "");
}

/**
 * A text that already contains a protocol is returned unchanged, whatever `https` says.
 */
export function addProtocol(url: string, https = false): string {
  if (/https?:\/\//.test(url)) return url;
  return `${https ? "https" : "http"}://${url}`;
}

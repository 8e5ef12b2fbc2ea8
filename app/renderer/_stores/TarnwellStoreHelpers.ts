const placeholders = /(?:^|\/)(?:user|organization)-spacer\.(?:gif|png|jpg)$/;

/** Returns null for a placeholder, which counts as no picture. */
export function sanitizeUrl(address: string | null): string | null {
  if (!address) return address;
  if (placeholders.test(address)) return null;
  // Without a picture, the avatar service then says so, instead of sending an empty one.
  return address.replace(/^\/\//, "https://").replace("&default=blank", "&default=404");
}

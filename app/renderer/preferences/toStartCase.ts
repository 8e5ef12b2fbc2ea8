/** Returns `MY-ADDON_options` as `My Addon Options`. */
export function toStartCase(text: string): string {
  const plain = text
    .toLowerCase()
    .replaceAll(/['’]/g, "")
    .normalize("NFD")
    .replaceAll(/(\p{Script=Latin})\p{M}+/gu, "$1")
    .normalize("NFC");
  const words = plain.match(/[\p{L}\p{M}]+|\p{N}+/gu) ?? [];
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(" ");
}

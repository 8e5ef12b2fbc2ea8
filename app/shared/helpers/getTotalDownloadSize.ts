/** Returns the total size in whole megabytes, or null if no size is known. */
export function getTotalDownloadSize(items: unknown[]): number | null {
  const sizesBytes = items.map((item) => (item as { size?: number } | null | undefined)?.size ?? 0);
  const totalBytes = sizesBytes.reduce((total, size) => total + size, 0);
  return totalBytes ? Math.round(totalBytes / 1_000_000) : null;
}

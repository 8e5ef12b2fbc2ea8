// Names of sites and environments on Veltrane.

/** Suggests a name with only letters and digits. It has at most `length` characters, including the suffix. */
export function stripAndTrimString(text: string, length: number, suffix = ""): string {
  return text.replace(/[^a-zA-Z0-9]/g, "").slice(0, Math.max(0, length - suffix.length)) + suffix;
}

export function containsIllegalChars(text: string, pattern = /[^a-zA-Z0-9]/): boolean {
  return pattern.test(text);
}

export function startsWithNonLetter(text: string, pattern = /^[^a-zA-Z]/): boolean {
  return pattern.test(text);
}

export function exceedsMaxLength(text: string, maxLength: number): boolean {
  return text.length > maxLength;
}

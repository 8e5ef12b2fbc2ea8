/**
 * Makes a deep copy through JSON: dates become texts, functions and undefined members are dropped, and `toJSON` is
 * used. Throws for values that JSON can't represent, such as circular references.
 */
export function simpleSerialize<T>(value: T): T {
  const text = JSON.stringify(value) as string | undefined;
  return text === undefined ? (undefined as T) : (JSON.parse(text) as T);
}

/**
 * A plain deep copy through JSON: dates become texts, functions and absent members are dropped, and a value with a
 * JSON form of its own is copied in that form. Throws for what JSON can't write, such as a circle.
 */
export function simpleSerialize<T>(value: T): T {
  const text = JSON.stringify(value) as string | undefined;
  return text === undefined ? (undefined as T) : (JSON.parse(text) as T);
}

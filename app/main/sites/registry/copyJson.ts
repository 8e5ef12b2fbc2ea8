/** A deep copy of plain JSON, several times faster than one through its text. */
export function copyJson<T>(value: T): T {
  if (typeof value !== "object" || value === null) return value;
  if (Array.isArray(value)) return value.map(copyJson) as T;
  const copy = { ...value };
  for (const name in copy) copy[name] = copyJson(copy[name]);
  return copy;
}

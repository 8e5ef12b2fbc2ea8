/** Encodes a query. A list becomes one pair for each item, and the members of a record get names like `outer[inner]`. */
export function querystring(parameters: object, prefix = ""): string {
  return Object.entries(parameters)
    .map(([name, value]) => encodeParameter(prefix ? `${prefix}[${name}]` : name, value))
    .filter(Boolean)
    .join("&");
}

function encodeParameter(name: string, value: unknown): string {
  const toPair = (item: unknown) => `${encodeURIComponent(name)}=${encodeURIComponent(String(item))}`;
  if (value instanceof Set) return encodeParameter(name, [...value]);
  if (Array.isArray(value)) return value.length > 0 ? value.map(toPair).join("&") : toPair("");
  if (value instanceof Date) return toPair(value.toISOString());
  return value instanceof Object ? querystring(value, name) : toPair(value);
}

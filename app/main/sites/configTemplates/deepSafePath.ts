import { getSafePath } from "../../../shared/helpers/getSafePath.ts";

/** Makes each text safe, at any depth of lists and plain records. All else, such as an object of a class, stays as it is. */
export function deepSafePath<Value>(value: Value): Value;
export function deepSafePath(value: unknown): unknown {
  if (typeof value === "string") return getSafePath(value);
  if (Array.isArray(value)) return value.map((member: unknown) => deepSafePath(member));
  if (!isPlainRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([name, member]) => [name, deepSafePath(member)]));
}

function isPlainRecord(value: unknown): value is object {
  if (typeof value !== "object" || value === null) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

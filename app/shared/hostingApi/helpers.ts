// The client's own code needs none of these. Add-ons do.

/** The separators of lists in queries. */
export const COLLECTION_FORMATS = { csv: ",", ssv: " ", tsv: "\t", pipes: "|" };

/** Whether the record has something under this name. Null is nothing. */
export function exists(record: Record<string, unknown>, key: string): boolean {
  return record[key] !== null && record[key] !== undefined;
}

export function canConsumeForm(consumes: { contentType?: string }[]): boolean {
  return consumes.some(({ contentType }) => contentType === "multipart/form-data");
}

export function mapValues<Value, Result>(
  record: Record<string, Value>,
  change: (value: Value) => Result,
): Record<string, Result> {
  return Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]));
}

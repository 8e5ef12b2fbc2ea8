import { type HostingRecord, type RecordName, records } from "./records.ts";

interface Field {
  name: string;
  /** The field's name in JSON. */
  key: string;
  /** What the field contains, one or a list of them. Other values are copied as they are. */
  record: RecordName | undefined;
  isList: boolean;
  isNullable: boolean;
  isOptional: boolean;
  isReadOnly: boolean;
}

type PlainObject = Record<string, unknown>;

const fieldsByRecord = new Map(
  Object.entries(records).map(([record, types]) => [
    record as RecordName,
    Object.entries(types).map(([name, type]) => parseField(name, type)),
  ]),
);

function parseField(name: string, type: string): Field {
  const [, readOnly, content = "", list, nullable, optional] =
    /^(readonly )?(\w+)(\[\])?( \| null)?(\?)?$/.exec(type) ?? [];
  return {
    name,
    key: name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
    record: Object.hasOwn(records, content) ? (content as RecordName) : undefined,
    isList: list !== undefined,
    isNullable: nullable !== undefined,
    isOptional: optional !== undefined,
    isReadOnly: readOnly !== undefined,
  };
}

function fromJSON(record: RecordName, json: unknown): unknown {
  if (json === undefined || json === null) return json;
  const result: PlainObject = {};
  for (const field of fieldsByRecord.get(record)!) {
    const received = (json as PlainObject)[field.key];
    const isMissing = received === null && field.isOptional && !field.isNullable;
    const value = convert(field, isMissing ? undefined : received, fromJSON);
    if (value !== undefined) result[field.name] = value;
  }
  return result;
}

function toJSON(record: RecordName, value: unknown): unknown {
  if (value === undefined || value === null) return value;
  const json: PlainObject = {};
  for (const field of fieldsByRecord.get(record)!) {
    if (field.isReadOnly) continue;
    const sent = convert(field, (value as PlainObject)[field.name], toJSON);
    if (sent !== undefined) json[field.key] = sent;
  }
  return json;
}

function convert(field: Field, value: unknown, convertRecord: typeof fromJSON): unknown {
  const { name, record, isList, isNullable, isOptional } = field;
  if (!record) return value;
  if (!isList) return convertRecord(record, value);
  if ((value === undefined && isOptional) || (value === null && isNullable)) return value;
  if (!Array.isArray(value)) throw new TypeError(`The hosting API expects a list as "${name}".`);
  return value.map((item) => convertRecord(record, item));
}

/** Whether the value has all fields that such a record needs. */
function isInstance(record: RecordName, value: object): boolean {
  return fieldsByRecord
    .get(record)!
    .every(({ name, isOptional, isReadOnly }) => isOptional || isReadOnly || name in value);
}

type Conversions = {
  [Name in RecordName as `${Name}FromJSON`]: (json: unknown) => HostingRecord<Name>;
} & {
  [Name in RecordName as `${Name}FromJSONTyped`]: (json: unknown, ignoreDiscriminator: boolean) => HostingRecord<Name>;
} & {
  [Name in RecordName as `${Name}ToJSON`]: (value: HostingRecord<Name> | null | undefined) => unknown;
} & {
  [Name in RecordName as `instanceOf${Name}`]: (value: object) => boolean;
};

/** Four functions for each record, by the names that add-ons use, such as `SiteFromJSON`. */
export const conversions = Object.fromEntries(
  [...fieldsByRecord.keys()].flatMap((record): [string, (value: never) => unknown][] => [
    [`${record}FromJSON`, (json) => fromJSON(record, json)],
    [`${record}FromJSONTyped`, (json) => fromJSON(record, json)],
    [`${record}ToJSON`, (value) => toJSON(record, value)],
    [`instanceOf${record}`, (value) => isInstance(record, value)],
  ]),
) as unknown as Conversions;

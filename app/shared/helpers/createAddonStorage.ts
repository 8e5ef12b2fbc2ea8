import { isApplicationRecord } from "../constants/applicationRecords.ts";

/** An add-on's own user-data record. */
export interface AddonStorage {
  get<Value>(defaultValue?: Value | null): Value | null;
  set(value: unknown): void;
}

interface Records {
  get<Value>(name: string, defaults: Value): Value;
  set(name: string, data: unknown): unknown;
}

export function createAddonStorage(userData: Records, addonName: string): AddonStorage {
  const getRecordName = () => {
    if (isApplicationRecord(addonName)) throw new Error(`The record "${addonName}" belongs to the application.`);
    return addonName;
  };
  return {
    get: (defaultValue = null) => userData.get(getRecordName(), defaultValue),
    set: (value) => void userData.set(getRecordName(), value),
  };
}

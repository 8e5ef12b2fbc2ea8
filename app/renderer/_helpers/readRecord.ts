import {
  getSettingsRecordName,
  type OrvelSettings,
  readSettings,
  type SettingsGroup,
} from "../../shared/constants/settings.ts";
import { UserData } from "./mainProcess.ts";

/** Reads a record of the user's data. Its type is not checked. Rejects if the file is damaged. */
export async function readRecord<Value>(name: string, defaults: Value): Promise<Value> {
  return ((await UserData.get(name)) ?? defaults) as Value;
}

/** Reads a group of settings as the user has stored it. */
export async function readSettingsGroup<Group extends SettingsGroup>(group: Group): Promise<OrvelSettings[Group]> {
  const stored = await UserData.get(getSettingsRecordName(group));
  return readSettings({ get: <Value>(_name: string, defaults: Value) => (stored ?? defaults) as Value }, group);
}

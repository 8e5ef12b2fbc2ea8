import { existsSync, mkdirSync, readFileSync, realpathSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { processContext } from "../../../shared/processContext.ts";
import type { ShellSecrets } from "../../../shell/shell.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { captureException } from "../errorReporting/errorReportingClient.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";
import { keepDamagedRecord, repairRecord } from "./repairRecords.ts";
import { getEarlierVersion, replaceRecord } from "./replaceRecord.ts";

interface GetOptions<Value> {
  name: string;
  /** Returned if the record doesn't exist or can't be decrypted. */
  defaults?: Value;
  /** Adds the file's creation time as `createdTime`, in milliseconds since the epoch. */
  includeCreatedTime?: boolean;
  persistDefaults?: boolean;
  persistDefaultsEncrypted?: boolean;
}

interface SetOptions {
  name: string;
  data?: unknown;
  encrypted?: boolean;
  /** Only this user can read the file. For secrets that the user's other programs have to read. */
  ownerOnly?: boolean;
}

type JsonObject = Record<string, unknown>;

interface EncryptedRecord {
  data: string;
  encrypted: true;
}

const logger = orvelLogger.child({ thread: "main", class: "UserData" });

/** The paths of records that could not be read. Who then writes one knows nothing of its old content. */
const unreadPaths = new Set<string>();

/**
 * The application's settings and state. Each record is a JSON file, which is read again on every call. The type
 * parameters are not checked: the caller has to know a record's type.
 */
export class UserData {
  /** Set at start-up. Workers don't have it, so they get the defaults for encrypted records. */
  static secrets: ShellSecrets | null = null;

  /** Set at start-up. Gets the new path of a record that was found damaged since then, and set aside. */
  static onSetAside: ((keptPath: string) => void) | null = null;

  static readonly lock = new KeyedLock();

  /** Add-ons name records after their package, so one scope is allowed: `@scope/name`. */
  static getPath(name: string): string {
    if (!/^(@[^/\\]+\/)?[^/\\]+$/.test(name)) throw new Error(`"${name}" can't be the name of a record.`);
    return join(processContext.shellPaths!.userDataPath, `${name}.json`);
  }

  /** Of a file that is not valid JSON, people are told, and the defaults count. Workers and the list of sites fail instead. */
  static get<Value>(options: GetOptions<Value> & { defaults: Value }): Value;
  static get<Value = unknown>(options: GetOptions<Value>): Value | undefined;
  static get<Value>(
    name: string,
    defaults: Value,
    includeCreatedTime?: boolean,
    persistDefaults?: boolean,
    persistDefaultsEncrypted?: boolean,
  ): Value;
  static get<Value = unknown>(name: string): Value | undefined;
  static get(
    nameOrOptions: string | GetOptions<unknown>,
    defaults?: unknown,
    includeCreatedTime?: boolean,
    persistDefaults?: boolean,
    persistDefaultsEncrypted?: boolean,
  ): unknown {
    const options =
      typeof nameOrOptions === "string"
        ? { name: nameOrOptions, defaults, includeCreatedTime, persistDefaults, persistDefaultsEncrypted }
        : nameOrOptions;
    const path = UserData.getPath(options.name);
    const stored = readStored(options.name);
    if (stored === undefined) {
      const encrypted = Boolean(options.persistDefaultsEncrypted);
      if (options.defaults && (encrypted || options.persistDefaults)) {
        try {
          UserData.set({ name: options.name, data: options.defaults, encrypted });
        } catch (error) {
          // Reading also works on a full disk. The next one tries again.
          logger.warn(`The defaults of ${options.name} could not be stored.`, { error });
        }
      }
      return options.defaults;
    }

    const value = (isEncrypted(stored) ? decrypt(options.name, stored) : stored) || options.defaults;
    if (options.includeCreatedTime && typeof value === "object" && value) {
      Object.assign(value, { createdTime: statSync(path).birthtimeMs });
    }
    return value;
  }

  /**
   * Throws if the file can't be written. Returns false if the data can't be encrypted: then nothing is stored and an
   * existing record stays as it is.
   */
  static set(options: SetOptions): boolean;
  static set(name: string, data?: unknown, encrypted?: boolean): boolean;
  static set(nameOrOptions: string | SetOptions, positionalData?: unknown, positionalEncrypted?: boolean): boolean {
    const {
      name,
      data = {},
      encrypted,
      ownerOnly,
    } = typeof nameOrOptions === "string"
      ? { name: nameOrOptions, data: positionalData, encrypted: positionalEncrypted }
      : nameOrOptions;
    const stored = encrypted ? encrypt(name, data) : data;
    if (stored === undefined) return false;
    write(name, stored, ownerOnly);
    return true;
  }

  static remove(name: string): void {
    const path = UserData.getPath(name);
    for (const version of [path, getEarlierVersion(path)]) rmSync(version, { force: true });
  }

  /**
   * Changes a record. In this process, only one such change of a record runs at a time. Works only for unencrypted
   * records, because the result of `modify` is stored as it is.
   */
  static withDataLock<Value>(name: string, modify: (data: Value) => Value | Promise<Value>): Promise<Value> {
    return UserData.lock.run(name, async () => {
      logger.debug(`Acquired lock for ${name}`);
      const stored = readStored(name);
      if (isEncrypted(stored)) throw new Error(`The record ${name} is encrypted and can't be changed under a lock.`);
      const changing = modify((stored || {}) as Value);
      // Only await real promises. During an `await`, code without the lock could write, and this write would undo it.
      const changed = changing instanceof Promise ? await changing : changing;
      write(name, changed);
      logger.debug(`Released lock for ${name}`);
      return changed;
    });
  }

  /** For the format of `propertyPath`, see `setNestedProperty`. */
  static async updateSiteProperty(siteId: string, propertyPath: string, value: unknown): Promise<void> {
    await UserData.withDataLock<Record<string, JsonObject>>("sites", (sites) => {
      const site = Object.hasOwn(sites, siteId) && sites[siteId];
      if (!site) throw new Error(`Site ${siteId} not found in sites.json`);
      UserData.setNestedProperty(site, propertyPath, value);
      return sites;
    });
  }

  /** Sets a nested member, for example `remoteBackups.resticRepoId`. Creates missing objects on the way. */
  static setNestedProperty(object: JsonObject, propertyPath: string, value: unknown): void {
    const names = propertyPath.split(".");
    const last = names.pop()!;
    let current = object;
    for (const name of names) {
      const next = Object.hasOwn(current, name) && current[name];
      current = next && typeof next === "object" ? (next as JsonObject) : (current[name] = {});
    }
    current[last] = value;
  }
}

/** Returns undefined if there is no such record, or none any more. */
function readStored(name: string): unknown {
  const path = UserData.getPath(name);
  try {
    return readJson(path);
  } catch (error) {
    // People write into the list of their sites, and want to correct a slip.
    if (!(error instanceof SyntaxError) || name === "sites" || !UserData.onSetAside) throw error;
    const keptPath = repairRecord(path);
    unreadPaths.delete(path);
    if (keptPath) UserData.onSetAside(keptPath);
    return readJson(path);
  }
}

/** Returns undefined if the file doesn't exist. */
function readJson(path: string): unknown {
  return existsSync(path) ? parseJson(readFileSync(path, "utf8"), path) : undefined;
}

function parseJson(text: string, path: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    unreadPaths.add(path);
    // The parser's own message quotes the text, which may be a secret, and errors are logged.
    throw new SyntaxError(`${path} does not hold valid JSON.`);
  }
}

function write(name: string, value: unknown, ownerOnly = false): void {
  const path = UserData.getPath(name);
  mkdirSync(dirname(path), { recursive: true });
  const existing = statSync(path, { throwIfNoEntry: false });
  if (unreadPaths.has(path)) {
    if (existing) keepDamagedRecord(path);
    unreadPaths.delete(path);
  }
  // Some users keep their settings elsewhere and link to them. Write to the real file, so that the link stays.
  const realPath = existing ? realpathSync(path) : path;
  const mode = ownerOnly ? 0o600 : existing && existing.mode & 0o777;
  const content = JSON.stringify(value);
  // What the user can't enter again, and what the next start has to know about work that was cut short.
  const isVital = name === "sites" || name.startsWith("unfinished-");
  if (isVital || isEncrypted(value)) replaceRecord(realPath, content, mode);
  else replaceFile(realPath, content, { mode });
}

function isEncrypted(value: unknown): value is EncryptedRecord {
  return typeof value === "object" && value !== null && "encrypted" in value && Boolean(value.encrypted);
}

/** Returns undefined on failure. */
function encrypt(name: string, value: unknown): EncryptedRecord | undefined {
  try {
    if (!UserData.secrets?.isAvailable()) throw new Error(`The secret store is unavailable: ${name} is not persisted.`);
    return { data: UserData.secrets.encrypt(JSON.stringify(value)).toString("base64"), encrypted: true };
  } catch (error) {
    report(`Error encrypting data at: ${UserData.getPath(name)}`, error);
    return undefined;
  }
}

/** Returns undefined on failure. */
function decrypt(name: string, { data }: EncryptedRecord): unknown {
  const path = UserData.getPath(name);
  if (!UserData.secrets?.isAvailable()) {
    const message = `The secret store's encryption is unavailable. Returning the defaults for ${name}.`;
    unreadPaths.add(path);
    report(message, new Error(message));
    return undefined;
  }
  try {
    return parseJson(UserData.secrets.decrypt(Buffer.from(data, "base64")), path);
  } catch (error) {
    unreadPaths.add(path);
    report(`Error decrypting data at: ${path}`, error);
    return undefined;
  }
}

function report(message: string, error: unknown): void {
  const eventId = captureException(error);
  logger.error(message, { error: error instanceof Error ? error.stack : String(error), eventId });
}

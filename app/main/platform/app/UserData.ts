import { existsSync, mkdirSync, readFileSync, realpathSync, rmSync, statSync } from "node:fs";
import { dirname, join } from "node:path";
import { processContext } from "../../../shared/processContext.ts";
import type { ShellSecrets } from "../../../shell/shell.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { captureException } from "../errorReporting/errorReportingClient.ts";
import { KeyedLock } from "../../../node/KeyedLock.ts";
import { replaceFile } from "../../../node/files/replaceFile.ts";

interface GetOptions<Value> {
  name: string;
  /** The answer when there is no such record or its secrets can't be read. */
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
  /** For secrets that other programs of the same user have to read. */
  ownerOnly?: boolean;
}

type JsonObject = Record<string, unknown>;

interface EncryptedRecord {
  data: string;
  encrypted: true;
}

const logger = orvelLogger.child({ thread: "main", class: "UserData" });

/**
 * The application's settings and state: one JSON file for each record, read anew at every call. What a type parameter
 * promises about a record is the caller's word for it.
 */
export class UserData {
  /** Set at start-up. Workers have none: there an encrypted record reads as its defaults. */
  static secrets: ShellSecrets | null = null;

  static readonly lock = new KeyedLock();

  /** Add-ons name records after their package, so one scope is allowed: `@scope/name`. */
  static getPath(name: string): string {
    if (!/^(@[^/\\]+\/)?[^/\\]+$/.test(name)) throw new Error(`"${name}" can't be the name of a record.`);
    return join(processContext.shellPaths!.userDataPath, `${name}.json`);
  }

  /** Throws when the file is not JSON. */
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
    const stored = readJson(path);
    if (stored === undefined) {
      const encrypted = Boolean(options.persistDefaultsEncrypted);
      if (options.defaults && (encrypted || options.persistDefaults)) {
        UserData.set({ name: options.name, data: options.defaults, encrypted });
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
   * Throws when the file can't be written. Answers false when the data could not be encrypted: then nothing is stored
   * and an earlier record stays.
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
    rmSync(UserData.getPath(name), { force: true });
  }

  /**
   * Changes a record while no other locked change of it runs in this process. Serves plain records only, since it
   * stores what `modify` gives back as it stands.
   */
  static withDataLock<Value>(name: string, modify: (data: Value) => Value | Promise<Value>): Promise<Value> {
    return UserData.lock.run(name, async () => {
      logger.debug(`Acquired lock for ${name}`);
      const stored = readJson(UserData.getPath(name));
      if (isEncrypted(stored)) throw new Error(`The record ${name} is encrypted and can't be changed under a lock.`);
      const changing = modify((stored || {}) as Value);
      // Writers that take no lock could otherwise write between this read and its write, and be undone.
      const changed = changing instanceof Promise ? await changing : changing;
      write(name, changed);
      logger.debug(`Released lock for ${name}`);
      return changed;
    });
  }

  /** `propertyPath` is told as in `setNestedProperty`. */
  static async updateSiteProperty(siteId: string, propertyPath: string, value: unknown): Promise<void> {
    await UserData.withDataLock<Record<string, JsonObject>>("sites", (sites) => {
      const site = Object.hasOwn(sites, siteId) && sites[siteId];
      if (!site) throw new Error(`Site ${siteId} not found in sites.json`);
      UserData.setNestedProperty(site, propertyPath, value);
      return sites;
    });
  }

  /** `remoteBackups.resticRepoId` sets one member of a member; objects that are missing on the way are made. */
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

/** Undefined when there is no such file. */
function readJson(path: string): unknown {
  return existsSync(path) ? parseJson(readFileSync(path, "utf8"), path) : undefined;
}

function parseJson(text: string, path: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    // The parser's own message quotes the text, which may be a secret, and this one reaches the logs.
    throw new SyntaxError(`${path} does not hold valid JSON.`);
  }
}

function write(name: string, value: unknown, ownerOnly = false): void {
  const path = UserData.getPath(name);
  mkdirSync(dirname(path), { recursive: true });
  const existing = statSync(path, { throwIfNoEntry: false });
  // Some people keep their settings elsewhere and link to them.
  replaceFile(existing ? realpathSync(path) : path, JSON.stringify(value), {
    mode: ownerOnly ? 0o600 : existing && existing.mode & 0o777,
    // After a power loss some file systems have the new name but not yet the content. Waiting for the disk holds up the
    // whole process, from under a millisecond to tens on a busy disk, so only what nobody can enter again is worth it.
    flush: name === "sites" || isEncrypted(value),
  });
}

function isEncrypted(value: unknown): value is EncryptedRecord {
  return typeof value === "object" && value !== null && "encrypted" in value && Boolean(value.encrypted);
}

/** Undefined when it fails. */
function encrypt(name: string, value: unknown): EncryptedRecord | undefined {
  try {
    if (!UserData.secrets?.isAvailable()) throw new Error(`The secret store is unavailable: ${name} is not persisted.`);
    return { data: UserData.secrets.encrypt(JSON.stringify(value)).toString("base64"), encrypted: true };
  } catch (error) {
    report(`Error encrypting data at: ${UserData.getPath(name)}`, error);
    return undefined;
  }
}

/** Undefined when it fails. */
function decrypt(name: string, { data }: EncryptedRecord): unknown {
  if (!UserData.secrets?.isAvailable()) {
    const message = `The secret store's encryption is unavailable. Returning the defaults for ${name}.`;
    report(message, new Error(message));
    return undefined;
  }
  const path = UserData.getPath(name);
  try {
    return parseJson(UserData.secrets.decrypt(Buffer.from(data, "base64")), path);
  } catch (error) {
    report(`Error decrypting data at: ${path}`, error);
    return undefined;
  }
}

function report(message: string, error: unknown): void {
  const eventId = captureException(error);
  logger.error(message, { error: error instanceof Error ? error.stack : String(error), eventId });
}

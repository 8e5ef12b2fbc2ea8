import { spawnSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, readFileSync, renameSync } from "node:fs";
import { dirname } from "node:path";
import { hasCode } from "../../shared/helpers/hasCode.ts";
import { replaceFile } from "../../node/files/replaceFile.ts";

const KEY_BYTES = 32;
// The system may ask the user to unlock the store.
const WAIT_FOR_STORE_MS = 60_000;

/**
 * Returns the key that the system's secret store keeps under this name, and creates it on first use. Returns null if
 * there is no store or it stays locked. An existing key is never replaced.
 */
export function keyFromStore(name: string): Buffer | null {
  if (process.platform === "linux") {
    const item = ["application", name, "purpose", "secrets"];
    const lookup = run("secret-tool", ["lookup", ...item]);
    if (lookup.status !== 1) return parseKey(lookup.output);
    // `lookup` also fails if the item is locked, but `search` finds it.
    const search = run("secret-tool", ["search", ...item]);
    if (search.output || search.problem) return null;
    run("secret-tool", ["store", `--label=${name}`, ...item], createKey());
    return parseKey(run("secret-tool", ["lookup", ...item]).output);
  }
  if (process.platform === "darwin") {
    const read = () => run("security", ["find-generic-password", "-s", name, "-a", "secrets", "-w"]);
    const found = read();
    const isAbsent = found.status === 44;
    if (!isAbsent) return parseKey(found.output);
    run("security", ["-i"], `add-generic-password -s "${name}" -a secrets -w ${createKey()}\n`);
    return parseKey(read().output);
  }
  return null;
}

/** Returns the key from a file that only its owner can read, and creates it on first use. */
export function keyFromFile(path: string): Buffer | null {
  try {
    const key = parseKey(readFileSync(path, "utf8"));
    if (key) return key;
    renameSync(path, `${path}.damaged`);
  } catch (error) {
    if (!hasCode(error, "ENOENT")) return null;
  }
  const key = createKey();
  try {
    mkdirSync(dirname(path), { recursive: true });
    replaceFile(path, key, { mode: 0o600, flush: true });
  } catch {
    return null;
  }
  return parseKey(key);
}

function createKey(): string {
  return randomBytes(KEY_BYTES).toString("hex");
}

function parseKey(text: string): Buffer | null {
  const key = Buffer.from(text.trim(), "hex");
  return key.length === KEY_BYTES ? key : null;
}

/** Keys go to and from programs through pipes, because other users can read command lines. */
function run(program: string, args: string[], input?: string) {
  const { status, stdout, stderr } = spawnSync(program, args, { input, timeout: WAIT_FOR_STORE_MS, encoding: "utf8" });
  return { status, output: stdout ?? "", problem: stderr ?? "" };
}

import { execFile } from "node:child_process";
import { appendFile, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Outside, startStandIns } from "../startStandIns.ts";

const run = promisify(execFile);
const name = "harbourbakery";
const privateFolder = `/sites/${name}/_velprivate`;

let outside: Outside<"hosting" | "identity">;
let folder: string;
let keyPath: string;

beforeAll(async () => {
  outside = await startStandIns("hosting", "identity");
  folder = await mkdtemp(join(tmpdir(), "orvel-push-"));
  keyPath = join(folder, "key");
  await run("ssh-keygen", ["-q", "-t", "rsa", "-N", "", "-C", "Orvel on ann", "-f", keyPath]);
});
afterAll(async () => {
  await outside[Symbol.asyncDispose]();
  await rm(folder, { recursive: true });
});

async function ask(method: string, path: string, body?: object): Promise<unknown> {
  const authorization = `Bearer ${outside.identity.signIn.issueTokens().access_token}`;
  const headers = { authorization, "content-type": "application/json" };
  const url = `${outside.endpoints.hosting}/v1${path}`;
  const response = await fetch(url, { method, headers, body: body ? JSON.stringify(body) : null });
  return response.status === 204 ? null : await response.json();
}

/** Runs a command on the install and returns its output, like the application does. */
async function runRemotely(command: string): Promise<string> {
  const target = ["-i", keyPath, "--", `orvel+db+push+${name}@${name}.gateway.example`];
  const word = `'${command.replaceAll("'", `'\\''`)}'`;
  return (await run("ssh", ["-F", "/dev/null", "-o", "BatchMode=yes", ...target, word])).stdout;
}

/** Sends a file to the private folder of the install, like a push does. */
async function upload(content: string): Promise<void> {
  const source = join(folder, "autoload.sql");
  await writeFile(source, content);
  const log = `${privateFolder}/orvel-push.log`;
  const remoteProgram = `--rsync-path=: >| ${log} || true; exec /usr/bin/rsync --log-file=${log}`;
  const shell = ["-e", `ssh -F /dev/null -i "${keyPath}"`];
  const target = `orvel+rsync+${name}@${name}.gateway.example:${privateFolder}/`;
  await run("rsync", ["--times", remoteProgram, ...shell, source, target]);
}

test("the API lists in parts, says what is wrong with a name, and makes an install that is ready later", async () => {
  expect(await ask("GET", "/sites?limit=5&offset=10")).toMatchObject({
    count: 12,
    next: null,
    results: [{ name: "Mill Museum" }, { installs: [{ environment: "production" }] }],
  });
  const refusal = { errors: [{ code: "taken" }, { code: "at_or_over_site_limit" }] };
  expect(await ask("POST", "/sites", { name: "Mill Museum", account_id: "mill" })).toMatchObject(refusal);

  const { id } = (await ask("POST", "/sites", { name: "Jam", account_id: "bakery" })) as { id: string };
  const request = { account_id: "bakery", site_id: id, environment: "staging" };
  expect(await ask("POST", "/installs", { ...request, name: "1 jam" })).toMatchObject({
    errors: [{ code: "starts_with_non_letter" }, { code: "contains_non_alpha_numeric" }],
  });
  const install = (await ask("POST", "/installs", { ...request, name: "jam" })) as { id: string };
  expect(await ask("GET", `/installs/${install.id}`)).toMatchObject({ site: { id }, status: "pending" });
  expect(await ask("GET", `/installs/${install.id}`)).toMatchObject({ status: "active" });
  expect(await ask("DELETE", `/sites/${id}`)).toBeNull();
  expect(await ask("GET", `/installs/${install.id}`)).toMatchObject({ message: "Not Found" });
});

test("the gateway lets in who has registered a key, and runs the commands of the install", async () => {
  await expect(runRemotely("id")).rejects.toThrow("Permission denied");
  const publicKey = await readFile(`${keyPath}.pub`, "utf8");
  const { stdout } = await run("ssh-keygen", ["-l", "-E", "md5", "-f", keyPath]);
  const fingerprint = /MD5:(\S+)/.exec(stdout)![1];
  expect(await ask("POST", "/ssh_keys", { public_key: publicKey })).toMatchObject({ fingerprint });

  expect(await runRemotely('echo "table_prefix=$(wp config get table_prefix)"')).toBe("table_prefix=wp_\n");
  const { gateway } = outside.hosting;
  const databasePath = gateway.getDatabasePath(name);
  await appendFile(databasePath, String.raw`INSERT INTO wp_options VALUES (99,'menu','s:16:\"//old.test/\'menu\";');`);
  await runRemotely("wp search-replace //old.test //new.example --skip-columns=guid --all-tables");
  expect(await readFile(databasePath, "utf8")).toContain(String.raw`'s:19:\"//new.example/\'menu\";'`);
  expect((await gateway.listCommands()).at(-1)).toMatchObject({ user: `orvel+db+push+${name}` });
});

test("what a push leaves of a database when the line is lost or the disk is full", async () => {
  const { gateway } = outside.hosting;
  const readDatabase = () => readFile(gateway.getDatabasePath(name), "utf8");
  const before = await readDatabase();
  const dump = "INSERT INTO wp_posts VALUES (1);\n".repeat(10_000);

  await gateway.cutConnection(1, 10_000);
  await expect(upload(dump)).rejects.toThrow("connection unexpectedly closed");
  await upload(dump);
  await gateway.cutConnection(2);
  await runRemotely(`wp db export ${privateFolder}/backup.sql`);
  await expect(runRemotely("wp db reset --yes")).rejects.toThrow("Broken pipe");
  expect(await readDatabase()).toBe(before);

  await gateway.fillDisk(50_000);
  await expect(runRemotely(`wp db reset --yes && mysql wp_${name} <${privateFolder}/autoload.sql`)).rejects.toThrow(
    "File too large",
  );
  const half = await readDatabase();
  expect(half.length).toBeGreaterThan(0);
  expect(dump.startsWith(half)).toBe(true);
  await runRemotely(`wp db reset --yes && wp db import ${privateFolder}/backup.sql`);
  expect(await readDatabase()).toBe(before);
  await gateway.freeDisk();
});

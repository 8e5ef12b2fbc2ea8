import { once } from "node:events";
import { createReadStream, existsSync } from "node:fs";
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import type { IncomingMessage } from "node:http";
import { request as requestSecurely } from "node:https";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { create, extract } from "tar";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { createJsonWebToken } from "../jsonWebToken.ts";
import { type Outside, startStandIns } from "../startStandIns.ts";

interface Migration {
  id: string;
  status: string;
  index_url: string;
  manifest_url: string;
  archive_url: string;
}

let outside: Outside<"olderHosting">;
let folder: string;
beforeAll(async () => {
  outside = await startStandIns("olderHosting");
});
afterAll(() => outside[Symbol.asyncDispose]());
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "orvel-site-"));
  return () => rm(folder, { recursive: true });
});

async function ask<Answer = Migration>(method: string, path: string, body?: object, expiresInMs = 60_000) {
  const { k: key, s: secret, client_id } = Object.fromEntries(new URL(outside.olderHosting.link).searchParams);
  const token = createJsonWebToken({ key, client_id, exp: Date.now() + expiresInMs, iat: 1 }, secret!);
  const headers = { "tw-authorization": token, "user-device-uuid": "ann", "content-type": "application/json" };
  const url = `${outside.endpoints.olderHosting}/api/v2/${path}`;
  const response = await fetch(url, { method, headers, body: body ? JSON.stringify(body) : null });
  return (await response.json()) as Answer;
}

/** Sends an archive to its address, where a server with a certificate of its own answers. */
async function upload(url: string, file: string): Promise<number | undefined> {
  const ca = await readFile(outside.environment.NODE_EXTRA_CA_CERTS!);
  const request = requestSecurely(url, { method: "PUT", ca });
  const answered = once(request, "response");
  await pipeline(createReadStream(file), request);
  const [response] = (await answered) as [IncomingMessage];
  return response.statusCode;
}

/** Begins a pull or a push, and waits until the platform is ready. */
async function begin(site: string, action: string): Promise<{ path: string; migration: Migration }> {
  const request = { partial_migration: { action, local_site_domain: "shop.local" } };
  const { id } = await ask("POST", `${site}/partial_migrations`, request);
  const path = `${site}/partial_migrations/${id}`;
  expect(await ask("GET", path)).toEqual({ id, status: "pending" });
  return { path, migration: await ask("GET", path) };
}

const start = { partial_migration: { status: "start", include_sql: true } };

test("a pull brings the files that it asks for, and the database", async () => {
  outside.olderHosting.hasSecureArchives = false;
  const { path, migration } = await begin("sites/12", "pack");
  const { files } = (await (await fetch(migration.index_url)).json()) as { files: { path: string }[] };
  const hours = "./wp-content/uploads/hours.txt";
  expect(files).toContainEqual({ type: "-", path: hours, size: 17, mtime: expect.any(Number) });

  const body = JSON.stringify({ add: [hours], rm: [], ln: [], mkdir: [] });
  await fetch(migration.manifest_url, { method: "PUT", headers: { "content-type": "application/json" }, body });
  await ask("PUT", path, start);
  await ask("GET", path);
  const { archive_url: url } = await ask("GET", path);
  const { headers } = await fetch(url, { method: "HEAD" });
  const archive = Buffer.from(await (await fetch(url)).arrayBuffer());
  expect(archive).toHaveLength(Number(headers.get("content-length")));
  await writeFile(join(folder, "archive.tar.gz"), archive);
  await extract({ cwd: folder, file: join(folder, "archive.tar.gz") });
  expect(existsSync(join(folder, hours))).toBe(true);
  expect(await readFile(join(folder, ".connect-pull.sql"), "utf8")).toContain("candleworks.tarnwell.example");
});

test("a push changes files and database of the site that it names, once it is started", async () => {
  outside.olderHosting.hasSecureArchives = true;
  const { path, migration } = await begin("staging_sites/stg_12", "unpack");
  await writeFile(join(folder, "menu.txt"), "Rye");
  await writeFile(join(folder, ".connect-push.sql"), "-- New");
  const instructions = { add: ["./menu.txt"], rm: ["./wp-content"], ln: [], mkdir: ["./new"] };
  await writeFile(join(folder, ".connect-manifest.json"), JSON.stringify(instructions));
  const names = ["./menu.txt", ".connect-manifest.json", ".connect-push.sql"];
  const file = join(folder, "archive.tar.gz");
  await create({ cwd: folder, gzip: true, file }, names);
  expect(await upload(migration.archive_url, file)).toBe(200);
  const place = outside.olderHosting.getPlace("staging_sites/stg_12");
  expect(existsSync(join(place.publicPath, "wp-content"))).toBe(true);

  await ask("PUT", path, start);
  expect((await readdir(place.publicPath)).toSorted()).toEqual(["menu.txt", "new", "wp-config.php"]);
  expect(await readFile(place.databasePath, "utf8")).toBe("-- New");
});

test("a token that has expired, or that lasts too long, is refused", async () => {
  for (const expiresInMs of [-1, 3_600_000]) {
    expect(await ask("GET", "users/me", undefined, expiresInMs)).toEqual({ error: "Unauthorized" });
  }
  expect(await ask("GET", "users/me")).toHaveProperty("username", "ann");
});

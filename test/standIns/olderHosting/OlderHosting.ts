import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { stat } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { env } from "../../../app/main/platform/env.ts";
import type { CertificatePair } from "../../../app/main/sites/certificates/createCertificate.ts";
import { answerAvatar } from "../avatars.ts";
import { type HostedPlace, writeSite } from "../hostedWordPress.ts";
import { readJsonWebToken } from "../jsonWebToken.ts";
import { escapeHtml, sendPage } from "../page.ts";
import { type Answer, type ReceivedRequest, Refusal, type Routes, sendJson, StandIn } from "../StandIn.ts";
import { createHostedSites } from "./hostedSites.ts";
import { type Instructions, listFiles, pack, unpack } from "./siteArchive.ts";

interface Migration {
  sitePath: string;
  action: "pack" | "unpack";
  /** What the next reads tell. The last one stays. */
  course: string[];
  instructions: Instructions;
  archivePath: string;
}

interface Input {
  partial_migration?: { action?: string; local_site_domain?: string; status?: string; include_sql?: boolean };
  upgrade?: { type?: string; wordpress_version_id?: number };
}

/** Tarnwell: its sign-in page, its API, and the server to and from which archives go. */
export class OlderHosting extends StandIn {
  /** What the sign-in hands over, as the application stores it. Whoever has others is signed out. */
  credentials = { authKey: randomUUID(), secret: randomUUID(), clientId: "1" };
  readonly sites = createHostedSites();
  readonly versions = [
    { id: 61, full_version: "6.1.1" },
    { id: 60, full_version: "6.0.3" },
    { id: 59, full_version: "5.9.5" },
    // New sites can always be pushed.
    { id: 1, full_version: env.includedWpVersion },
  ];
  /** Archives have secure addresses. Only those who got the environment of the stand-ins trust them. */
  hasSecureArchives = true;
  /** Migrations are ready, and later complete, after they have been read so many times. */
  readsUntilDone = 1;
  /** Whether what begins from now on fails on the platform. */
  failsMigrations = false;
  readonly #migrations = new Map<string, Migration>();

  readonly routes: Routes = {
    "GET olderHosting/auth/request_token": () => {
      const buttons = ["Allow", "Deny"].map((decision) => `<button name="decision">${decision}</button>`);
      return sendPage("Sign in to Tarnwell", `<form method="post">${buttons.join(" ")}</form>`);
    },
    "POST olderHosting/auth/request_token": ({ body }) => {
      if (new URLSearchParams(body).get("decision") === "Deny") return sendPage("You are not signed in");
      const link = escapeHtml(this.link);
      return sendPage("You are signed in", `<p><a href="${link}">Back to Orvel</a></p><code>${link}</code>`);
    },
    "GET avatars/ann": (request) => answerAvatar(request, true),
    "GET olderHosting/api/v2/users/me": () => {
      const picture = `${this.addresses.avatars}/ann?s=96&default=blank`;
      const avatar = { large_url: picture, medium_url: picture, mini_url: picture };
      return sendJson({ id: 7, username: "ann", email: "ann@example.test", avatar });
    },
    "GET olderHosting/api/v2/organizations": () => sendJson([]),
    "GET olderHosting/api/v2/wordpresses/": () => sendJson(this.versions),
    "GET olderHosting/api/v2/sites": () =>
      sendJson([...this.sites].filter(([path]) => path.startsWith("sites/")).map(([, site]) => site)),
    "GET olderHosting/api/v2/:kind/:site": (request) => sendJson(this.#findSite(request)),
    "POST olderHosting/api/v2/:kind/:site/upgrades": (request) => this.#upgrade(request),
    "POST olderHosting/api/v2/:kind/:site/partial_migrations": (request) => this.#createMigration(request),
    "GET olderHosting/api/v2/:kind/:site/partial_migrations/:migration": (request) => this.#readMigration(request),
    "PUT olderHosting/api/v2/:kind/:site/partial_migrations/:migration": (request) => this.#startMigration(request),
    "GET archives/:migration/index": async (request) => {
      const { sitePath } = this.#findMigration(request);
      return sendJson({ free: null, files: await listFiles(this.getPlace(sitePath).publicPath) });
    },
    "PUT archives/:migration/manifest": (request) => {
      this.#findMigration(request).instructions = JSON.parse(request.body) as Instructions;
      return {};
    },
    "GET archives/:migration/archive": async (request) => {
      const { archivePath } = this.#findMigration(request);
      const { size } = await stat(archivePath);
      return { headers: { "content-length": size }, body: createReadStream(archivePath) };
    },
    "PUT archives/:migration/archive": async (request) => {
      const { archivePath } = this.#findMigration(request);
      // The address is signed for a request without a type.
      if (request.headers["content-type"]) return { status: 403, body: "SignatureDoesNotMatch" };
      await pipeline(request.content, createWriteStream(archivePath));
      // Storage servers call also an empty answer a page.
      return { headers: { "content-type": "text/html; charset=UTF-8" } };
    },
  };

  /** The link with which the sign-in page sends people back. */
  get link(): string {
    const { authKey, secret, clientId } = this.credentials;
    return `tarnwell-orvel://app/view/foo?${new URLSearchParams({ k: authKey, s: secret, client_id: clientId })}`;
  }

  /** Takes the path of a site, like `sites/12`. */
  getPlace(sitePath: string): HostedPlace {
    const folder = join(this.folder, sitePath);
    return { publicPath: join(folder, "public"), databasePath: join(folder, "database.sql") };
  }

  override async start(folder: string, certificate: CertificatePair): Promise<void> {
    await super.start(folder, certificate);
    for (const [path, { name, primary_domain_url: domain }] of this.sites) {
      await writeSite({ ...this.getPlace(path), domain, title: name });
    }
  }

  /** The archives need no key but their address, and nobody should hand them one. */
  protected override admit({ server, path, headers }: ReceivedRequest): void {
    const token = headers["tw-authorization"];
    if (server === "archives" && (token || headers.authorization)) throw new Refusal({ status: 400 });
    if (server !== "olderHosting" || !path.startsWith("/api/")) return;
    const { authKey, secret, clientId } = this.credentials;
    const claims = readJsonWebToken(String(token), secret);
    // Unlike the standard says, this is in milliseconds.
    const restMs = Number(claims?.exp) - Date.now();
    const isValid = claims?.key === authKey && claims.client_id === clientId && restMs > 0 && restMs <= 60_000;
    if (!isValid || !headers["user-device-uuid"]) throw new Refusal(sendJson({ error: "Unauthorized" }, 401));
  }

  #findSite(request: ReceivedRequest) {
    return this.sites.get(readSitePath(request)) ?? refuse("Not found", 404);
  }

  #findMigration(request: ReceivedRequest): Migration {
    const found = this.#migrations.get(request.parameters.migration!);
    // The addresses of archives name no site.
    const isThere = request.server === "archives" || found?.sitePath === readSitePath(request);
    return found && isThere ? found : refuse("Not found", 404);
  }

  #upgrade(request: ReceivedRequest): Answer {
    const { wordpress } = this.#findSite(request);
    const { upgrade } = JSON.parse(request.body) as Input;
    const wanted = this.versions.find(({ id }) => id === upgrade?.wordpress_version_id);
    if (upgrade?.type !== "wordpress" || !wanted) refuse("There is no such version.");
    if (wanted.full_version === wordpress.version) refuse("Site has already upgraded to this version.");
    wordpress.version = wanted.full_version;
    return sendJson({ id: randomUUID() });
  }

  #createMigration(request: ReceivedRequest): Answer {
    this.#findSite(request);
    const { action, local_site_domain: domain } = (JSON.parse(request.body) as Input).partial_migration ?? {};
    if ((action !== "pack" && action !== "unpack") || !domain) refuse("A migration needs an action and a domain.");
    const id = randomUUID();
    this.#migrations.set(id, {
      sitePath: readSitePath(request),
      action,
      course: this.#planCourse("ready"),
      instructions: { add: [], rm: [], ln: [], mkdir: [] },
      archivePath: join(this.folder, `${id}.tar.gz`),
    });
    return sendJson({ id }, 201);
  }

  #readMigration(request: ReceivedRequest): Answer {
    const { course, action } = this.#findMigration(request);
    const [status] = course.length > 1 ? course.splice(0, 1) : course;
    const id = request.parameters.migration!;
    const archives = this.hasSecureArchives ? this.getSecureAddress("archives") : this.addresses.archives;
    const pointTo = (name: string, isThere: boolean) => (isThere ? `${archives}/${id}/${name}` : undefined);
    return sendJson({
      id,
      status,
      index_url: pointTo("index", status === "ready"),
      manifest_url: pointTo("manifest", status === "ready" && action === "pack"),
      archive_url: pointTo("archive", status === (action === "pack" ? "complete" : "ready")),
    });
  }

  async #startMigration(request: ReceivedRequest): Promise<Answer> {
    const migration = this.#findMigration(request);
    const { status, include_sql: withDatabase = false } = (JSON.parse(request.body) as Input).partial_migration ?? {};
    if (status !== "start") refuse("A migration can only be started.");
    const place = this.getPlace(migration.sitePath);
    migration.course = this.#planCourse("complete");
    if (migration.action === "pack") await pack(place, migration.instructions, withDatabase, migration.archivePath);
    else if (!this.failsMigrations) await unpack(place, migration.archivePath);
    return sendJson({ id: request.parameters.migration });
  }

  #planCourse(end: string): string[] {
    const pending = Array.from({ length: this.readsUntilDone }, () => "pending");
    return [...pending, this.failsMigrations ? "error" : end];
  }
}

const readSitePath = ({ parameters }: ReceivedRequest) => `${parameters.kind}/${parameters.site}`;

function refuse(message: string, status = 422): never {
  throw new Refusal(sendJson({ errors: { message } }, status));
}

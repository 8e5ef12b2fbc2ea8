import { createHash, randomUUID } from "node:crypto";
import type { CertificatePair } from "../../../app/main/sites/certificates/createCertificate.ts";
import type { Identity } from "../Identity.ts";
import { type Answer, type ReceivedRequest, Refusal, type Routes, sendJson, StandIn } from "../StandIn.ts";
import {
  type Account,
  createHostedContent,
  createInstall,
  environments,
  type Install,
  type Site,
} from "./hostedContent.ts";
import { SshGateway } from "./SshGateway.ts";

/** What requests send. */
interface Input {
  name?: string;
  account_id?: string;
  site_id?: string;
  environment?: string;
  type?: string;
  description?: string;
  notification_emails?: string[];
  public_key?: string;
}

interface SshKey {
  uuid: string;
  comment: string;
  fingerprint: string;
  created_at: string;
}

const longestList = 100;

/** Veltrane: its API, which takes the tokens of the identity provider, and its SSH gateway. */
export class Hosting extends StandIn {
  readonly gateway = new SshGateway();
  readonly content = createHostedContent();
  /** By the key itself, with its type, as OpenSSH writes it. */
  readonly sshKeys = new Map<string, SshKey>();
  /** A new install is ready after it has been read so many times. */
  readsUntilActive = 1;
  /** How backups end, after they were "requested" and "initiated". */
  backupOutcome = "completed";
  readonly #identity: Identity;
  /** By the id of a backup or of a new install. */
  readonly #reads = new Map<string, number>();

  readonly routes: Routes = {
    "GET hosting/v1/user": (request) => sendJson(this.#identity.signIn.findAccount(request)),
    "GET hosting/v1/accounts": (request) => {
      const accounts = this.content.accounts.map(({ id, name, nickname }) => ({ id, name, nickname }));
      return sendPart(request, accounts);
    },
    "GET hosting/v1/sites": (request) => {
      const sites = ofAccount(request, this.content.sites).map((site) => ({ ...site, installs: this.#listIn(site) }));
      return sendPart(request, sites);
    },
    "POST hosting/v1/sites": ({ body }) => this.#createSite(JSON.parse(body) as Input),
    "DELETE hosting/v1/sites/:id": ({ parameters }) => this.#deleteSite(parameters.id!),
    "GET hosting/v1/installs": (request) => sendPart(request, ofAccount(request, this.content.installs)),
    "POST hosting/v1/installs": ({ body }) => this.#createInstall(JSON.parse(body) as Input),
    "GET hosting/v1/installs/:id": ({ parameters }) => {
      const install = this.#findInstall(parameters.id!);
      if (install.status === "pending" && this.#countRead(install.id) > this.readsUntilActive)
        install.status = "active";
      return sendJson(install);
    },
    "GET hosting/v1/installs/:id/domains": (request) => {
      const { id, primary_domain: name } = this.#findInstall(request.parameters.id!);
      return sendPart(request, [{ id: `domain-${id}`, name, duplicate: false, primary: true, redirects_to: null }]);
    },
    "POST hosting/v1/installs/:id/purge_cache": ({ parameters, body }) => {
      this.#findInstall(parameters.id!);
      const { type = "" } = JSON.parse(body) as Input;
      if (!["object", "page", "cdn"].includes(type)) refuse(400, "type", ["invalid"]);
      return { status: 202 };
    },
    "POST hosting/v1/installs/:id/backups": ({ parameters, body }) => {
      this.#findInstall(parameters.id!);
      const { description, notification_emails } = JSON.parse(body) as Input;
      if (!description) refuse(400, "description", ["blank"]);
      if (!notification_emails?.length) refuse(400, "notification_emails", ["blank"]);
      const id = randomUUID();
      this.#reads.set(id, 0);
      return sendJson({ id, status: "requested" }, 202);
    },
    "GET hosting/v1/installs/:id/backups/:backup": ({ parameters: { backup = "" } }) => {
      if (!this.#reads.has(backup)) refuse(404);
      const status = ["requested", "initiated"][this.#countRead(backup) - 1] ?? this.backupOutcome;
      return sendJson({ id: backup, status });
    },
    "GET hosting/v1/ssh_keys": (request) => sendPart(request, [...this.sshKeys.values()]),
    "POST hosting/v1/ssh_keys": ({ body }) => this.#addKey(JSON.parse(body) as Input),
    "DELETE hosting/v1/ssh_keys/:uuid": async ({ parameters }) => {
      const [publicKey] = [...this.sshKeys].find(([, { uuid }]) => uuid === parameters.uuid) ?? refuse(404);
      this.sshKeys.delete(publicKey);
      await this.#openGateway();
      return { status: 204 };
    },
  };

  constructor(identity: Identity) {
    super();
    this.#identity = identity;
  }

  override async start(folder: string, certificate: CertificatePair): Promise<void> {
    await super.start(folder, certificate);
    await this.gateway.start(folder);
    await Promise.all(this.content.installs.map((install) => this.gateway.addInstall(install)));
  }

  override async [Symbol.asyncDispose](): Promise<void> {
    this.gateway.end();
    await super[Symbol.asyncDispose]();
  }

  protected override admit(request: ReceivedRequest): void {
    if (!this.#identity.signIn.findAccount(request)) refuse(401);
  }

  #listIn(site: Site): object[] {
    return this.content.installs
      .filter((install) => install.site?.id === site.id)
      .map(({ id, name, environment, cname, php_version, is_multisite }) => {
        return { id, name, environment, cname, php_version, is_multisite };
      });
  }

  #findInstall(id: string): Install {
    return this.content.installs.find((install) => install.id === id) ?? refuse(404);
  }

  #countRead(id: string): number {
    const count = (this.#reads.get(id) ?? 0) + 1;
    this.#reads.set(id, count);
    return count;
  }

  #createSite({ name = "", account_id: accountId }: Input): Answer {
    const account = this.#findAccount(accountId);
    const { sites } = this.content;
    refuseIf("name", {
      blank: !name.trim(),
      too_long: name.length > 40,
      taken: sites.some((site) => site.name === name),
      at_or_over_site_limit: sites.filter((site) => site.account.id === account.id).length >= account.siteLimit,
    });
    const site: Site = { id: randomUUID(), name, account: { id: account.id }, group_name: null };
    sites.push(site);
    return sendJson({ ...site, installs: [] }, 201);
  }

  async #createInstall({ name = "", environment = "production", ...input }: Input): Promise<Answer> {
    const account = this.#findAccount(input.account_id);
    const site = this.content.sites.find(({ id }) => id === input.site_id);
    refuseIf("name", {
      blank: !name,
      too_long: name.length > 14,
      starts_with_non_letter: /^[^a-z]/i.test(name),
      contains_non_alpha_numeric: /[^a-z0-9]/i.test(name),
      taken: this.content.installs.some((install) => install.name === name),
    });
    refuseIf("environment", { invalid: !environments.includes(environment) });
    refuseIf("site_id", { invalid: input.site_id !== undefined && site?.account.id !== account.id });
    const place = { account: { id: account.id }, site: site ? { id: site.id } : null };
    const install = createInstall({ id: randomUUID(), name, environment, ...place });
    if (this.readsUntilActive > 0) install.status = "pending";
    await this.gateway.addInstall(install);
    this.content.installs.push(install);
    return sendJson(install, 201);
  }

  async #deleteSite(id: string): Promise<Answer> {
    const { sites, installs } = this.content;
    const index = sites.findIndex((site) => site.id === id);
    if (index < 0) refuse(404);
    sites.splice(index, 1);
    for (const install of installs.filter(({ site }) => site?.id === id)) {
      installs.splice(installs.indexOf(install), 1);
      await this.gateway.removeInstall(install.name);
    }
    return { status: 204 };
  }

  async #addKey({ public_key: line = "" }: Input): Promise<Answer> {
    const [, publicKey = "", content = "", comment = ""] = /^(ssh-\w+ ([\w+/]+=*))(?: (.*))?$/.exec(line.trim()) ?? [];
    refuseIf("public_key", { blank: !line, invalid: !publicKey });
    const digest = createHash("md5").update(Buffer.from(content, "base64")).digest("hex");
    const key = {
      uuid: randomUUID(),
      comment,
      fingerprint: digest.match(/../g)!.join(":"),
      created_at: new Date().toISOString(),
    };
    this.sshKeys.set(publicKey, key);
    await this.#openGateway();
    return sendJson(key, 201);
  }

  /** To those whose keys are registered now. */
  async #openGateway(): Promise<void> {
    await this.gateway.setKeys([...this.sshKeys.keys()]);
  }

  #findAccount(id?: string): Account {
    return (
      this.content.accounts.find((account) => account.id === id) ?? refuse(403, "account_id", ["no_account_access"])
    );
  }
}

function ofAccount<Entry extends Pick<Site, "account">>({ query }: ReceivedRequest, entries: Entry[]): Entry[] {
  const accountId = query.get("account_id");
  return accountId === null ? entries : entries.filter(({ account }) => account.id === accountId);
}

/** Answers with the part of the list that the request asks for. */
function sendPart({ query, path }: ReceivedRequest, entries: object[]): Answer {
  const limit = Math.min(Number(query.get("limit") ?? longestList), longestList);
  const offset = Number(query.get("offset") ?? 0);
  const pointTo = (start: number) =>
    start >= 0 && start < entries.length ? `${path}?limit=${limit}&offset=${start}` : null;
  return sendJson({
    previous: pointTo(offset - limit),
    next: pointTo(offset + limit),
    count: entries.length,
    results: entries.slice(offset, offset + limit),
  });
}

const messages: Record<number, string> = {
  400: "Invalid Resource",
  401: "Bad Credentials",
  403: "Forbidden",
  404: "Not Found",
};

function refuse(status: number, field = "", codes: string[] = []): never {
  const errors = codes.map((code) => ({ resource: "Resource", field, type: "invalid_value", code, message: code }));
  const documentation = "https://api.veltrane.example/v1/docs";
  throw new Refusal(sendJson({ message: messages[status], documentation_url: documentation, errors }, status));
}

/** Refuses a request whose field has one of these faults. */
function refuseIf(field: string, faults: Record<string, boolean>): void {
  const codes = Object.keys(faults).filter((code) => faults[code]);
  if (codes.length > 0) refuse(400, field, codes);
}

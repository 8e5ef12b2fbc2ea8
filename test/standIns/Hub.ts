import { randomUUID } from "node:crypto";
import { buildSchema, graphql } from "graphql";
import type { CertificatePair } from "../../app/main/sites/certificates/createCertificate.ts";
import { Relay } from "../../relay/Relay.ts";
import { findFreePorts } from "../support/findFreePorts.ts";
import { answerAvatar, sendPicture } from "./avatars.ts";
import { listCallbacks } from "./callbacks.ts";
import { escapeHtml, sendPage } from "./page.ts";
import { SignIn } from "./SignIn.ts";
import { type Answer, type ReceivedRequest, type Routes, sendJson, StandIn } from "./StandIn.ts";

interface HubAccount {
  id: string;
  firstname: string;
  lastname: string;
  email: string;
  /** Their own, none at the avatar service, or the hub's stock picture. */
  picture: "own" | "none" | "stock";
}

interface Credentials {
  username: string;
  password: string;
}

interface TunnelInput {
  name?: string;
  auth?: { credentials: Credentials };
}

const schema = buildSchema(`
  scalar JSON
  type User { id: ID!, firstname: String, lastname: String, name: String, email: String, photo_url: String }
  type Credentials { username: String!, password: String! }
  type Auth { credentials: Credentials! }
  type AvailableSubdomain { name: String!, auth: Auth! }
  type Subdomain { name: String! }
  type TunnelRequest { cluster_url: String!, uuid: String!, subdomain: Subdomain!, auth: JSON! }
  input createTunnelRequestInput { generated: Boolean, name: String, auth: JSON }
  type Query { me: User!, availableSubdomain: AvailableSubdomain! }
  type Mutation { logout: Boolean!, createTunnelRequest(input: createTunnelRequestInput): TunnelRequest! }
`);

const range = (first: number, count: number) => Array.from({ length: count }, (_, index) => first + index);

/** Those that the hub gives to live links. Certificates have to list them, since none is valid for all below localhost. */
const linkNames = range(1, 20).map((number) => `quiet-oven-${number}`);
export const linkHosts = linkNames.map((name) => `${name}.localhost`);

/** The account hub, with the avatar service that has the pictures of its users, and the relay of live links. */
export class Hub extends StandIn {
  /** Where live links lead: the host and port of a relay. */
  clusterUrl = "";
  #relay: Relay | undefined;
  #certificate: CertificatePair | undefined;
  /** The names of live links that belong to others. */
  readonly takenNames = new Set(["taken"]);
  #givenNames = 0;
  readonly signIn = new SignIn<HubAccount>(
    {
      service: "Orvel Hub",
      clients: ["orvel", "orvel-beta"],
      callbacks: listCallbacks(["localhost"], [...range(49_002, 25), ...range(49_028, 25)]),
      rotatesRefreshTokens: true,
      lifetimeSeconds: 3600,
    },
    [
      { id: "1", firstname: "Ann", lastname: "Baker", email: "ann@example.test", picture: "own" },
      { id: "2", firstname: "Bea", lastname: "Miller", email: "bea@example.test", picture: "none" },
      { id: "3", firstname: "", lastname: "Dora", email: "dora@example.test", picture: "stock" },
    ],
  );
  readonly routes: Routes = {
    ...this.signIn.listRoutes("hub/oauth/authorize", "hub/oauth/token"),
    "GET hub/oauth/complete/success": () => sendPage("You are signed in"),
    "GET hub/oauth/complete/canceled": () => sendPage("You have canceled the sign-in"),
    "GET hub/oauth/complete/errored": ({ query }) =>
      sendPage("The sign-in failed", `<p>${escapeHtml(query.get("message") ?? "")}</p>`),
    "GET hub/account": () => sendPage("Your account"),
    "GET hub/images/default_profile_photo.png": sendPicture,
    "GET avatars/:id": (request) => {
      const account = this.signIn.accounts.find(({ id }) => id === request.parameters.id);
      return answerAvatar(request, account?.picture === "own");
    },
    "POST hub/api/": (request) => this.#answerQuery(request),
  };

  override async start(folder: string, certificate: CertificatePair): Promise<void> {
    await super.start(folder, certificate);
    this.#certificate = certificate;
    await this.restartRelay();
  }

  /** Breaks the lines of all links. */
  async restartRelay(): Promise<void> {
    const port = this.#relay?.port ?? (await findFreePorts(1))[0]!;
    await this.#relay?.[Symbol.asyncDispose]();
    this.#relay = await Relay.start({ ...this.#certificate!, port, host: "127.0.0.1" });
    this.clusterUrl = `localhost:${this.#relay.port}`;
  }

  override async [Symbol.asyncDispose](): Promise<void> {
    await this.#relay?.[Symbol.asyncDispose]();
    await super[Symbol.asyncDispose]();
  }

  async #answerQuery(request: ReceivedRequest): Promise<Answer> {
    const account = this.signIn.findAccount(request);
    if (!account) return sendJson({ errors: [{ message: "Unauthenticated." }] }, 401);
    const { query, variables } = JSON.parse(request.body) as { query: string; variables?: Record<string, unknown> };
    const rootValue = {
      me: () => this.#describe(account),
      logout: () => {
        this.signIn.signOut(account);
        return true;
      },
      availableSubdomain: () => this.#createSubdomain(),
      createTunnelRequest: ({ input }: { input?: TunnelInput }) => this.#createTunnel(input),
    };
    return sendJson(await graphql({ schema, source: query, variableValues: variables, rootValue }));
  }

  #describe({ picture, ...account }: HubAccount) {
    const { avatars, hub } = this.addresses;
    return {
      ...account,
      name: `${account.firstname} ${account.lastname}`.trim(),
      photo_url:
        picture === "stock" ? `${hub}/images/default_profile_photo.png` : `${avatars}/${account.id}?s=200&d=mp`,
    };
  }

  #createTunnel(input: TunnelInput = {}) {
    const created = this.#createSubdomain();
    const { name = created.name, auth = created.auth } = input;
    if (this.takenNames.has(name)) throw new Error("The supplied domain name is not available.");
    return { cluster_url: this.clusterUrl, uuid: randomUUID(), subdomain: { name }, auth: { type: "basic", ...auth } };
  }

  #createSubdomain() {
    const name = linkNames[this.#givenNames++ % linkNames.length]!;
    return { name, auth: { credentials: { username: "guest", password: randomUUID().slice(0, 8) } } };
  }
}

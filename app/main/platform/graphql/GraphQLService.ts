import { randomBytes } from "node:crypto";
import type { DocumentNode, GraphQLResolveInfo } from "graphql";
import type { GraphQLConnectionInfo } from "../../../shared/globals.ts";
import { sendIPCEvent } from "../../../shared/ipc/sendIPCEvent.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { type Backend, GraphQLServer } from "./GraphQLServer.ts";
import { PubSub } from "./PubSub.ts";

// oxlint-disable-next-line no-explicit-any -- each resolver knows the types of its own parent and arguments
type ResolveField = (parent: any, args: any, context: object, info: GraphQLResolveInfo) => unknown;
export type Resolver = ResolveField | { subscribe: ResolveField; resolve?: ResolveField };
/** What answers each field, by type, then by field. */
export type Resolvers = Record<string, Record<string, Resolver>>;

/** One service's part of the schema. */
export interface SchemaFragment {
  typeDefs?: DocumentNode | null;
  resolvers?: Resolvers | null;
}

/** Makes the services available to windows, add-ons and scripts on this machine. */
export class GraphQLService {
  readonly DEFAULT_PORT = 4000;
  readonly pubsub = new PubSub();
  readonly #userData: PlatformFloor["userData"];
  readonly #logger: Logger;
  readonly #fragments = new Map<string, SchemaFragment>();
  #server: GraphQLServer | undefined;

  constructor({ orvelLogger, userData }: Pick<PlatformFloor, "orvelLogger" | "userData">) {
    this.#userData = userData;
    this.#logger = orvelLogger.child({ thread: "main", class: "GraphQLService" });
  }

  /** Replaces the service's earlier fragment. After the first request, changes only take effect at the next start. */
  registerGraphQLService(serviceId: string, typeDefs?: DocumentNode | null, resolvers?: Resolvers | null): void {
    this.#fragments.set(serviceId, { typeDefs, resolvers });
  }

  /** Resolves when the server is ready and other programs can find it. */
  async start(): Promise<void> {
    if (this.#server) throw new Error("GraphQL server already started.");
    const server = new GraphQLServer(chooseToken(), this.#logger, (each) => this.#loadBackend(each));
    this.#server = server;
    let connection: GraphQLConnectionInfo;
    try {
      connection = await server.listen(this.DEFAULT_PORT);
      // Windows copy this when they open.
      globalThis.graphqlConnectionInfo = connection;
      sendIPCEvent("graphqlServerStarted", connection);
    } catch (error) {
      this.#logger.error(error instanceof Error ? error : String(error));
      globalThis.graphqlConnectionInfo = undefined;
      await this.onDestroy();
      throw error;
    }
    this.#logger.verbose(`GraphQL server ready at ${connection.url}`);
    this.#logger.verbose(`GraphQL subscriptions ready at ${connection.subscriptionUrl}`);
    this.#userData.set({ name: "graphql-connection-info", data: connection, ownerOnly: true });
  }

  async onDestroy(): Promise<void> {
    const server = this.#server;
    this.#server = undefined;
    await server?.end();
  }

  async #loadBackend({ isAuthorized }: GraphQLServer): Promise<Backend> {
    const [{ createSchema }, { GraphQLEngine }, { WebSocketEndpoint }] = await Promise.all([
      import("./createSchema.ts"),
      import("./GraphQLEngine.ts"),
      import("./WebSocketEndpoint.ts"),
    ]);
    const schema = this.#combineFragments((fragments) => createSchema(fragments, this.#logger));
    const engine = new GraphQLEngine(schema, this.#logger);
    return { engine, sockets: new WebSocketEndpoint(engine, isAuthorized) };
  }

  /** Leaves out fragments that contradict earlier ones, so that one add-on can't take everything down. */
  #combineFragments<Schema>(combine: (fragments: SchemaFragment[]) => Schema): Schema {
    try {
      return combine([...this.#fragments.values()]);
    } catch {
      // Find out whose fault it is. This takes longer, so it is not the usual way.
    }
    const fitting: SchemaFragment[] = [];
    for (const [serviceId, fragment] of this.#fragments) {
      try {
        combine([...fitting, fragment]);
        fitting.push(fragment);
      } catch (error) {
        this.#logger.error(`The GraphQL fragment of "${serviceId}" contradicts others and is left out.`, { error });
      }
    }
    return combine(fitting);
  }
}

/** Returns a new token for each start. Development tools can set their own. */
function chooseToken(): string {
  const given = process.env.NODE_ENV !== "production" && process.env.GRAPHQL_AUTH_TOKEN;
  return given || randomBytes(96).toString("base64");
}

import {
  type DocumentNode,
  execute,
  type ExecutionArgs,
  type ExecutionResult,
  getOperationAST,
  GraphQLError,
  type GraphQLSchema,
  OperationTypeNode,
  parse,
  validate,
} from "graphql";
import type { Logger } from "../../../shared/logging.ts";

/** What a client sends. */
export interface GraphQLRequest {
  query: string;
  variables?: Record<string, unknown> | null;
  operationName?: string | null;
}

const mostDocuments = 100;

/** Runs GraphQL requests, whether they arrive by HTTP or by WebSocket. */
export class GraphQLEngine {
  readonly #schema: GraphQLSchema;
  readonly #logger: Logger;
  /** Parsed queries by their text, the most recently used last. Clients send the same few queries again and again. */
  readonly #documents = new Map<string, DocumentNode>();

  constructor(schema: GraphQLSchema, logger: Logger) {
    this.#schema = schema;
    this.#logger = logger;
  }

  /** Returns the arguments for `execute`, or the errors in the query. */
  prepare({ query, variables, operationName }: GraphQLRequest): ExecutionArgs | readonly GraphQLError[] {
    const document = this.#read(query);
    if (!("kind" in document)) return document;
    return { schema: this.#schema, document, variableValues: variables, operationName, contextValue: {} };
  }

  /** Runs a query or mutation, which has a single result. */
  async run(request: GraphQLRequest): Promise<ExecutionResult> {
    const args = this.prepare(request);
    if (!("document" in args)) return { errors: args };
    if (getOperationAST(args.document, args.operationName)?.operation === OperationTypeNode.SUBSCRIPTION) {
      return { errors: [new GraphQLError("Subscriptions need a WebSocket connection.")] };
    }
    const result = await execute(args);
    this.logFailures(result);
    return result;
  }

  /** Logs failed resolvers with their stack traces, which the client doesn't get. */
  logFailures({ errors = [] }: ExecutionResult): void {
    for (const { path, originalError, message } of errors) {
      if (path) this.#logger.warn(`${path.join(".")} failed: ${message}`, { stack: originalError?.stack });
    }
  }

  #read(query: string): DocumentNode | readonly GraphQLError[] {
    const known = this.#documents.get(query);
    this.#documents.delete(query);
    const document = known ?? this.#parse(query);
    if ("kind" in document) this.#documents.set(query, document);
    if (this.#documents.size > mostDocuments) this.#documents.delete(this.#documents.keys().next().value!);
    return document;
  }

  #parse(query: string): DocumentNode | readonly GraphQLError[] {
    try {
      const document = parse(query);
      const faults = validate(this.#schema, document);
      return faults.length > 0 ? faults : document;
    } catch (error) {
      if (error instanceof GraphQLError) return [error];
      throw error;
    }
  }
}

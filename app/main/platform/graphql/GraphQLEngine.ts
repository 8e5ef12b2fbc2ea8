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
/**
 * A query that has taken so long so many times is worth compiling. With a few sites, none does, apart from the first ones
 * after the application's start.
 */
const slowMs = 4;
const slowRuns = 3;

type Execute = (args: ExecutionArgs) => Promise<ExecutionResult> | ExecutionResult;

/** Runs GraphQL requests, whether they arrive by HTTP or by WebSocket. */
export class GraphQLEngine {
  readonly #schema: GraphQLSchema;
  readonly #logger: Logger;
  /** Parsed queries by their text, the most recently used last. Clients send the same few queries again and again. */
  readonly #documents = new Map<string, DocumentNode>();
  readonly #slowRuns = new WeakMap<DocumentNode, number>();
  readonly #compiled = new WeakMap<DocumentNode, Execute>();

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
    const result = await this.execute(args);
    this.logFailures(result);
    return result;
  }

  /** Runs what `prepare` has returned. Queries that take long are compiled, and then take a fifth of the time. */
  execute(args: ExecutionArgs): Promise<ExecutionResult> | ExecutionResult {
    const compiled = this.#compiled.get(args.document);
    // Otherwise the request names an operation that the query does not have.
    if (compiled && getOperationAST(args.document, args.operationName)) return compiled(args);
    const startMs = performance.now();
    const result = execute(args);
    if (performance.now() - startMs > slowMs) {
      const runs = (this.#slowRuns.get(args.document) ?? 0) + 1;
      this.#slowRuns.set(args.document, runs);
      if (runs === slowRuns) {
        this.#compile(args.document).catch((error: unknown) =>
          this.#logger.warn("A query was not compiled.", { error }),
        );
      }
    }
    return result;
  }

  /** Logs failed resolvers with their stack traces, which the client doesn't get. */
  logFailures({ errors = [] }: ExecutionResult): void {
    for (const { path, originalError, message } of errors) {
      if (path) this.#logger.warn(`${path.join(".")} failed: ${message}`, { stack: originalError?.stack });
    }
  }

  async #compile(document: DocumentNode): Promise<void> {
    // With several operations there is none, since the next request may be for another one.
    if (getOperationAST(document)?.operation !== OperationTypeNode.QUERY) return;
    const { compileQuery, isCompiledQuery } = await import("graphql-jit");
    const compiled = compileQuery(this.#schema, document);
    if (!isCompiledQuery(compiled)) return;
    this.#compiled.set(document, ({ rootValue, contextValue, variableValues }) =>
      compiled.query(rootValue, contextValue, variableValues),
    );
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

/*
 * Makes long operations visible to GraphQL clients. Whoever starts one gets a `Job` from `addJob`
 * and updates that object; the resolvers read the same object at each query, so changes need no
 * further call here. Jobs can be added before or after `listen`.
 */
import { gql } from "../graphql/gql.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import { Job, jobStatuses } from "./Job.ts";

/**
 * The enum gets its values from `jobStatuses`, as "created running successful failed", so a new
 * status needs no change here.
 */
const typeDefs = gql`
  scalar JSON

  enum JobStatus {
    ${jobStatuses.join(" ")}
  }

  type Job {
    id: ID!
    status: JobStatus!
    logs: String
    error: JSON
  }

  extend type Query {
    jobs: [Job]
    job(id: ID!): Job
  }
`;

/** Keeps all jobs since the start of the application, oldest first. */
export class JobsService {
  readonly #graphql: PlatformFloor["graphql"];
  readonly #jobs: Job[] = [];

  constructor({ graphql }: Pick<PlatformFloor, "graphql">) {
    this.#graphql = graphql;
  }

  listen(): void {
    this.#graphql.registerGraphQLService("JobsService", typeDefs, {
      Query: {
        jobs: () => this.#jobs,
        job: (_parent: unknown, { id }: { id: string }) => this.#jobs.find((job) => job.id === id),
      },
      Job: {
        // `JSON.stringify` turns an `Error` into an empty object.
        error: ({ error }: Job) => (error instanceof Error ? { name: error.name, message: error.message } : error),
      },
    });
  }

  addJob(meta: Record<string, unknown>): Job {
    const job = new Job(meta);
    this.#jobs.push(job);
    return job;
  }
}

/*
 * Runs the service's own schema and resolvers in a real GraphQL engine, and changes the jobs
 * directly between queries, as their owners do.
 */
import { expect, test } from "vitest";
import type { Logger } from "../../../shared/logging.ts";
import { createSchema } from "../graphql/createSchema.ts";
import { GraphQLEngine } from "../graphql/GraphQLEngine.ts";
import type { GraphQLService, SchemaFragment } from "../graphql/GraphQLService.ts";
import { JobsService } from "./JobsService.ts";

test("clients follow a job from its start to its end", async () => {
  const fragments: SchemaFragment[] = [];
  const jobs = new JobsService({
    graphql: {
      registerGraphQLService: (_id, typeDefs, resolvers) => void fragments.push({ typeDefs, resolvers }),
    } as Partial<GraphQLService> as GraphQLService,
  });
  // Has to come before `createSchema`, because `fragments` is empty until then.
  jobs.listen();
  const engine = new GraphQLEngine(createSchema(fragments, {} as Logger), {} as Logger);
  const read = async () => (await engine.run({ query: "{ jobs { id status logs error } }" })).data?.jobs;
  expect(await read()).toEqual([]);

  const upgrade = jobs.addJob({ service: "Upgrader" });
  const download = jobs.addJob({ service: "Upgrader" });
  expect(await read()).toMatchObject([{ status: "created", logs: "" }, { id: download.id }]);

  const { promise, resolve } = Promise.withResolvers<void>();
  // `await` marks a job as running before it first waits, so both are running here, even though
  // the download's promise has already been rejected.
  const ends = [upgrade.await(promise), download.await(Promise.reject(new Error("No network.")))];
  expect([upgrade.status, download.status]).toEqual(["running", "running"]);
  upgrade.log("one, ");
  upgrade.log("two");
  resolve();
  // Also takes up the error that `download.await` rethrows, which would otherwise be an unhandled
  // rejection.
  expect(await Promise.allSettled(ends)).toMatchObject([{ value: upgrade }, { reason: { message: "No network." } }]);
  // The upgrade has no `error`, and GraphQL returns the undefined value as null.
  expect(await read()).toEqual([
    { id: upgrade.id, status: "successful", logs: "one, two", error: null },
    { id: download.id, status: "failed", logs: "", error: { name: "Error", message: "No network." } },
  ]);

  const query = "query ($id: ID!) { job(id: $id) { status } }";
  expect(await engine.run({ query, variables: { id: upgrade.id } })).toEqual({
    data: { job: { status: "successful" } },
  });
  // An unknown id is no error: `find` returns undefined, which becomes null.
  expect(await engine.run({ query, variables: { id: "gone" } })).toEqual({ data: { job: null } });
});

import { setTimeout as delay } from "node:timers/promises";
import type { GraphQLConnectionInfo } from "../../app/shared/globals.ts";
import type { Orvel } from "./startOrvel.ts";

interface Response<Answer> {
  data: Answer;
  errors?: { message: string }[];
}

/** Sends a query to the application like a script, as soon as it listens. Throws if the query fails. */
export async function askOrvel<Answer>(orvel: Orvel, query: string, variables: object = {}): Promise<Answer> {
  // An earlier run may have left its address, where nothing or another server listens now.
  while (!(await send(orvel, "{ _empty }").catch(() => null))?.data) {
    if (orvel.process.exitCode !== null) throw new Error(`It ended before it could be asked:\n${orvel.output}`);
    await delay(20);
  }
  const { data, errors } = await send<Answer>(orvel, query, variables);
  if (errors) throw new Error(errors.map(({ message }) => message).join("\n"));
  return data;
}

async function send<Answer>(orvel: Orvel, query: string, variables?: object): Promise<Response<Answer>> {
  const { url, authToken } = (await orvel.readRecord("graphql-connection-info")) as GraphQLConnectionInfo;
  const headers = { authorization: `Bearer ${authToken}` };
  const response = await fetch(url, { method: "POST", headers, body: JSON.stringify({ query, variables }) });
  return (await response.json()) as Response<Answer>;
}

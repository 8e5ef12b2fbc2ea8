/*
 * Creates sites through the application's GraphQL interface. The mutation returns only a job id,
 * so `addSite` passes that to `jobEnded`, which polls until the job ends, and then reads the
 * finished site with `findSite`.
 */
import { join } from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { askOrvel } from "./askOrvel.ts";
import type { Orvel } from "./startOrvel.ts";

export interface AddedSite {
  id: string;
  name: string;
  path: string;
  status: string;
  httpPort: number;
  services: { name: string; version: string; ports: Record<string, number[]> }[];
}

/** Creates a site through the application, like a script, and waits for it. Throws if the job fails. */
export async function addSite(orvel: Orvel, name: string, more: object = {}): Promise<AddedSite> {
  // Fields in `more` come last and replace the defaults. A different `name` there would make the
  // final lookup fail, as that uses the parameter.
  const input = {
    name,
    path: join(orvel.home, "Sites", name),
    domain: `${name}.local`,
    wpAdminUsername: "ann",
    wpAdminPassword: "bread",
    wpAdminEmail: "ann@example.test",
    ...more,
  };
  const mutation = "mutation ($input: AddSiteInput!) { addSite(input: $input) { id } }";
  const { addSite: job } = await askOrvel<{ addSite: { id: string } }>(orvel, mutation, { input });
  await jobEnded(orvel, job.id);
  return await findSite(orvel, name);
}

export async function findSite(orvel: Orvel, name: string): Promise<AddedSite> {
  const query = "{ sites { id name path status httpPort services { name version ports } } }";
  const { sites } = await askOrvel<{ sites: AddedSite[] }>(orvel, query);
  const site = sites.find((each) => each.name === name);
  if (!site) throw new Error(`There is no site "${name}".`);
  return site;
}

/** Waits for a job. Throws if the job fails. */
export async function jobEnded(orvel: Orvel, id: string): Promise<void> {
  const query = "query ($id: ID!) { job(id: $id) { status error } }";
  // Any status other than these two leads to another query after 100 ms, without a time limit. If
  // the application exits meanwhile, `askOrvel` throws and so ends the loop.
  for (;;) {
    const { job } = await askOrvel<{ job: { status: string; error?: Error } }>(orvel, query, { id });
    if (job.status === "successful") return;
    if (job.status === "failed") throw new Error(job.error?.message);
    await delay(100);
  }
}

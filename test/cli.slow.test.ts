import { execFile } from "node:child_process";
import { existsSync } from "node:fs";
import { readFile, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { CliSiteDetail } from "../app/shared/cli/records.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { Orvel } from "./support/startOrvel.ts";

const client = join(import.meta.dirname, "..", "app", "cli", "orvelwp.js");

let orvel: Orvel;
let environment: NodeJS.ProcessEnv;
beforeAll(async () => {
  environment = { ORVEL_ROUTER_PORTS: (await findFreePorts(2)).join() };
  orvel = await Orvel.start({ environment });
  await orvel.printed("CLI socket server ready");
});
afterAll(async () => {
  await orvel[Symbol.asyncDispose]();
});

function orvelwp(args: string[], applicationPath = process.execPath) {
  const env = {
    ...process.env,
    // If the client starts an application, that one uses the same home.
    ...environment,
    NODE_ENV: "test",
    HOME: orvel.home,
    XDG_CONFIG_HOME: orvel.home,
    PATH: join(orvel.home, "bin") + delimiter + process.env.PATH,
    ORVEL_ENDPOINTS: join(orvel.home, "endpoints.json"),
    ORVEL_HOSTS_FILE: join(orvel.home, "hosts"),
    ORVEL_WINDOWS: "address",
    ORVELWP_APP_BINARY: applicationPath,
  };
  return new Promise<{ status: unknown; stdout: string; stderr: string }>((resolve) => {
    execFile(process.execPath, [client, ...args], { env }, (error, stdout, stderr) =>
      resolve({ status: error?.code ?? 0, stdout, stderr }),
    );
  });
}

const isUnreachable = () =>
  expect.poll(() => existsSync(join(orvel.userDataPath, "cli-connection-info.json"))).toBe(false);

/** Finds the application's process id: it is the parent of the commands that it runs. */
async function findApplication(): Promise<number> {
  const { stdout } = await orvelwp(["cli", "My shop", "--", "eval", "echo posix_getppid();"]);
  expect(stdout).toMatch(/^\d+$/);
  return Number(stdout);
}

test("a script creates a site, works on it and stops it", async () => {
  const created = await orvelwp(["new", "My shop", "--wp-username", "ann", "--json"]);
  expect(created).toMatchObject({ status: 0, stderr: "" });
  const { id } = JSON.parse(created.stdout) as { id: string };
  const { stdout } = await orvelwp(["info", "My shop", "--full", "--json"]);
  expect(JSON.parse(stdout)).toMatchObject({
    id,
    path: "~/Orvel Sites/my-shop",
    domain: "my-shop.local",
    status: "running",
    paths: { webRoot: join(orvel.home, "Orvel Sites", "my-shop", "app", "public") },
  } satisfies { [Member in keyof CliSiteDetail]?: unknown });
  expect(await orvel.readRecord("sites")).toMatchObject({ [id]: { oneClickAdminID: 1 } });

  expect(await orvelwp(["cli", id, "--", "eval", 'echo get_userdata(1)->user_login, "ä";'])).toEqual({
    status: 0,
    stdout: "annä",
    stderr: "",
  });
  expect(await orvelwp(["cli", id, "--", "no-such-command"])).toMatchObject({
    status: 1,
    stdout: "",
    stderr: expect.stringContaining("no-such-command") as string,
  });
  expect(await orvelwp(["stop", "--all"])).toMatchObject({ stdout: "Stopping all sites...\nStopped site: My shop\n" });
  expect(await orvelwp(["cli", id, "--", "core", "version"])).toMatchObject({ status: 1 });
});

test("running sites can be stopped while the list of sites is damaged", async () => {
  const registry = join(orvel.userDataPath, "sites.json");
  const list = await readFile(registry, "utf8");
  for (const argument of ["My shop", "--all"]) {
    await orvelwp(["start", "My shop"]);
    await writeFile(registry, "{");
    expect(await orvelwp(["stop", argument])).toMatchObject({ status: 0, stdout: expect.stringContaining("My shop") });
    expect((await orvelwp(["stop", argument])).stderr).toContain("sites.json does not hold valid JSON");
    await writeFile(registry, list);
  }
});

test("after the application has quit, a command that needs it starts it again", async () => {
  orvel.process.kill("SIGTERM");
  await orvel.ended();
  expect((await orvelwp(["list"])).stdout).toMatch(
    /^Orvel is not running.*\n\nNAME .*\nMy shop  halted  my-shop.local\n$/,
  );

  const application = join(orvel.home, "application");
  const pidPath = join(orvel.home, "pid");
  await writeFile(application, `#!/bin/sh\necho $$ > "${pidPath}"\nexec "${process.execPath}" "$@"\n`, { mode: 0o700 });
  const { stdout } = await orvelwp(["start", "My shop"], application);
  const pid = Number(await readFile(pidPath, "utf8"));
  try {
    expect(stdout).toContain('Orvel is not running. Starting Orvel...\nSite "My shop" has started.\n');
  } finally {
    process.kill(pid, "SIGTERM");
  }
  await isUnreachable();
});

test("an application that is wanted again while it still ends comes back", async () => {
  await orvelwp(["start", "My shop"]);
  const first = await findApplication();
  const [siteId] = Object.keys((await orvel.readRecord("sites")) as object);
  const database = Number(await readFile(join(orvel.userDataPath, "run", siteId!, "mariadb", "mysqld.pid"), "utf8"));
  process.kill(database, "SIGSTOP");
  process.kill(first, "SIGTERM");
  await isUnreachable();
  setTimeout(() => process.kill(database, "SIGCONT"), 3000);
  expect(await orvelwp(["start", "My shop"])).toMatchObject({ status: 0 });
  const second = await findApplication();
  expect(second).not.toBe(first);
  process.kill(second, "SIGTERM");
  await isUnreachable();
});

import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { askOrvel } from "./support/askOrvel.ts";
import { createSite } from "./support/createSite.ts";
import { Orvel } from "./support/startOrvel.ts";

const pages = {
  /** Stores a word that it gets, sends it as a mail, and shows all words. */
  "index.php": `<?php
    $database = new mysqli("localhost", "root", "vkqz", "local");
    $database->query("CREATE TABLE IF NOT EXISTS words (word VARCHAR(99))");
    if (isset($_GET["word"])) {
      $database->execute_query("INSERT INTO words VALUES (?)", [$_GET["word"]]);
      mail("ann@example.test", $_GET["word"], "Fresh.");
    }
    echo implode(" ", array_column($database->query("SELECT word FROM words")->fetch_all(), 0));`,
  /** Shows which user WordPress would log in. */
  "dashboard.php": `<?php
    function get_userdata($id) { return $id < 9; }
    function wp_set_auth_cookie($id) { echo "user $id"; }
    function remove_query_arg() {}
    function wp_safe_redirect() {}
    foreach ($wp_filter["init"][0] ?? [] as $hook) $hook["function"]();`,
};

interface RunningSite {
  status: string;
  httpPort: number;
  services: { name: string; ports: Record<string, number[]> | null }[];
}

async function findSite(orvel: Orvel): Promise<RunningSite> {
  const query = `{ site(id: "shop") { status httpPort services { name ports } } }`;
  return (await askOrvel<{ site: RunningSite }>(orvel, query)).site;
}

const startSite = (orvel: Orvel) => askOrvel(orvel, `mutation { startSite(id: "shop") { id } }`);

/** Returns what the page answers, or an empty text if there is no answer. */
async function open(port: number, path = "", headers = {}): Promise<string> {
  const response = await fetch(`http://localhost:${port}/${path}`, { headers }).catch(() => null);
  return (await response?.text()) ?? "";
}

/** Returns the command lines of all servers of this application. */
function listServers({ userDataPath }: Orvel): string[] {
  const { stdout } = spawnSync("ps", ["-eo", "args"], { encoding: "utf8" });
  return stdout.split("\n").filter((line) => line.startsWith(userDataPath));
}

let orvel: Orvel;
let path: string;
beforeAll(async () => {
  orvel = await Orvel.start();
  await orvel.nextWindow();
  ({ path } = await createSite(orvel, "shop", pages));
  await startSite(orvel);
});
afterAll(() => orvel[Symbol.asyncDispose]());

test("a site's pages work with its database, and their mails are caught", async () => {
  const { status, httpPort, services } = await findSite(orvel);
  expect(status).toBe("running");
  const [mailPort] = services.find(({ name }) => name === "mailpit")!.ports!.WEB!;
  // The start of a site doesn't wait for the mail catcher.
  await expect.poll(() => open(mailPort!, "mails")).toBe("[]");
  expect(await open(httpPort, "?word=bread")).toBe("bread");
  expect(JSON.parse(await open(mailPort!, "mails"))).toMatchObject([{ subject: "bread" }]);
});

test("a server that dies comes back", async () => {
  const { httpPort } = await findSite(orvel);
  const pid = await readFile(join(orvel.userDataPath, "run", "shop", "nginx", "nginx.pid"), "utf8");
  process.kill(Number(pid), "SIGKILL");
  await expect.poll(() => open(httpPort)).toBe("");
  await expect.poll(() => open(httpPort)).toBe("bread");
});

test("the dashboard knows the chosen administrator, if they sit at this machine and bring a fresh key", async () => {
  const { httpPort } = await findSite(orvel);
  const keys = join(orvel.userDataPath, "run", "shop", "sign-in");
  await mkdir(keys);
  const issueKey = () => writeFile(join(keys, createHash("sha256").update("bread").digest("hex")), "");
  const logIn = async (id: number, visitors?: string) => {
    await issueKey();
    const address = `dashboard.php?orvelwp_auto_login=${id}&orvelwp_auto_login_key=bread`;
    return await open(httpPort, address, visitors && { "X-Forwarded-For": visitors });
  };
  expect(await logIn(7)).toBe("");
  await askOrvel(orvel, `mutation { updateSite(id: "shop", sitePartial: { oneClickAdminID: 7 }) { id } }`);
  expect([await logIn(7), await logIn(7, "::1"), await logIn(1)]).toEqual(["user 7", "user 7", ""]);
  expect([await logIn(7, "192.0.2.1"), await logIn(7, "127.0.0.1, 192.0.2.1")]).toEqual(["", ""]);

  expect(await logIn(7)).toBe("user 7");
  const usedAddress = "dashboard.php?orvelwp_auto_login=7&orvelwp_auto_login_key=bread";
  expect([await open(httpPort, usedAddress), await open(httpPort, usedAddress.split("&")[0])]).toEqual(["", ""]);
});

test("a stopped site leaves a dump and no server", async () => {
  await askOrvel(orvel, `mutation { stopSite(id: "shop") { id } }`);
  expect((await findSite(orvel)).status).toBe("halted");
  expect(listServers(orvel)).toEqual([]);
  expect(await readFile(join(path, "app", "sql", "local.sql"), "utf8")).toContain("INSERT INTO `words` VALUES");
});

test("after a crash in the middle of a start the site starts again with all its data", async () => {
  void startSite(orvel).catch(() => {});
  await expect.poll(() => listServers(orvel).length).toBeGreaterThan(0);
  orvel.process.kill("SIGKILL");
  await orvel.ended();

  await using next = await Orvel.start({ home: orvel.home });
  await startSite(next);
  expect(await open((await findSite(next)).httpPort)).toBe("bread");
  next.process.kill("SIGTERM");
  await next.ended();
  await expect.poll(() => listServers(next)).toEqual([]);
});

import { type ChildProcess, execFile, spawn } from "node:child_process";
import { once } from "node:events";
import {
  chmodSync,
  chownSync,
  cpSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { get, type IncomingMessage } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { createInterface } from "node:readline";
import { promisify } from "node:util";
import type { Browser } from "playwright-core";
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from "vitest";
import type { VuzererorServiceJSON } from "../app/shared/types/VuzererorServiceJSON.ts";
import { launchBrowser } from "../test/support/browser.ts";
import { findFreePorts } from "../test/support/findFreePorts.ts";

const nobody = 65534;
// This lets the user `nobody` read the project wherever it is, and nothing else.
const asNobody = `--reuid=${nobody} --regid=${nobody} --clear-groups --inh-caps=+dac_read_search --ambient-caps=+dac_read_search`;

const page = `<?php
$database = new mysqli("localhost", "root", "vkqz", "local");
$database->query("CREATE OR REPLACE TABLE words (word VARCHAR(9))");
$database->query("INSERT INTO words VALUES ('🍞')");
$unsafeAccounts = "SELECT COUNT(*) FROM mysql.global_priv WHERE User = ''
  OR COALESCE(JSON_VALUE(Priv, '$.authentication_string'), '') = '' AND JSON_VALUE(Priv, '$.account_locked') IS NULL";
echo json_encode([
  "word" => $database->query("SELECT word FROM words")->fetch_row()[0],
  "unsafeAccounts" => $database->query($unsafeAccounts)->fetch_row()[0],
  "file" => __FILE__,
  "host" => $_SERVER["HTTP_HOST"],
  "https" => $_SERVER["HTTPS"] ?? "",
  "uri" => $_SERVER["REQUEST_URI"],
  "xdebug" => extension_loaded("xdebug"),
  "isSent" => mail("ann@example.test", "Bread", "Fresh.", "From: shop@example.test"),
]);`;

const resources = join(import.meta.dirname, "../extraResources");
let browser: Browser;
let packagesFolder: string;
beforeAll(async () => {
  browser = await launchBrowser();
  packagesFolder = mkdtempSync(join(tmpdir(), "orvel packages "));
  chmodSync(packagesFolder, 0o755);
  cpSync(join(resources, "vuzereror-services"), join(packagesFolder, "vuzereror-services"), { recursive: true });
});
afterAll(async () => {
  await browser.close();
  rmSync(packagesFolder, { recursive: true });
});

const isRunByRoot = process.getuid?.() === 0;
const users = [
  { user: "an ordinary user", isRoot: false, options: {} },
  { user: "root", isRoot: true, options: { xdebugEnabled: true, multiSite: "ms-subdir" } },
];
describe.each(users.filter(({ isRoot }) => isRunByRoot || !isRoot))("a site of $user", ({ isRoot, options }) => {
  let folder: string;
  let sitePath: string;
  let program: ChildProcess;
  let services: Record<string, VuzererorServiceJSON>;

  beforeAll(async () => {
    folder = mkdtempSync(join(tmpdir(), "orvel "));
    sitePath = join(folder, `Ann's "$ite" #{1} [50%]`);
    mkdirSync(join(sitePath, "app/public/menu"), { recursive: true });
    writeFileSync(join(sitePath, "app/public/index.php"), page);
    writeFileSync(join(sitePath, "app/public/style.css"), "b {}");
    writeFileSync(join(sitePath, "app/public/wp-style.css"), "i {}");
    writeFileSync(join(sitePath, "app/public/.htaccess"), "FallbackResource /index.php");
    writeRecord();
    cpSync(join(resources, "orvel-bootstrap.php"), join(folder, "orvel-bootstrap.php"));
    symlinkSync(join(packagesFolder, "vuzereror-services"), join(folder, "vuzereror-services"));

    const command = [process.execPath, join(import.meta.dirname, "testing/runSite.ts"), folder, sitePath];
    if (isRunByRoot && !isRoot) {
      command.unshift("setpriv", ...asNobody.split(" "));
      for (const path of [folder, sitePath]) chownSync(path, nobody, nobody);
    }
    program = spawn(command[0]!, [...command.slice(1), JSON.stringify(options)], {
      stdio: ["pipe", "pipe", "inherit"],
    });
    for await (const line of createInterface(program.stdout!)) {
      if (!line.startsWith("[{")) continue;
      const list = JSON.parse(line) as VuzererorServiceJSON[];
      services = Object.fromEntries(list.map((service) => [service.serviceName, service]));
      break;
    }
  });
  afterAll(async () => {
    program.stdin!.end();
    if (program.exitCode === null) await once(program, "exit");
    rmSync(folder, { recursive: true });
  });

  function writeRecord(more = {}): void {
    const record = { domain: "www.shop.local", multiSiteDomains: ["http://bakery.local/"], ...more };
    writeFileSync(join(folder, "sites.json"), JSON.stringify({ shop: record }));
  }

  const ask = (serviceName: string, path: string, headers = {}) =>
    fetch(`http://127.0.0.1:${services[serviceName]!.port}${path}`, { headers, redirect: "manual" });

  test.each(["nginx", "apache"])("%s serves files, and pages that use the database", async (server) => {
    expect(await (await ask(server, "/style.css")).text()).toBe("b {}");
    const response = await ask(server, "/pretty/link?a=1", { "X-Forwarded-Proto": "https" });
    expect(await response.json()).toEqual({
      word: "🍞",
      unsafeAccounts: "0",
      file: join(sitePath, "app/public/index.php"),
      host: `127.0.0.1:${services[server]!.port}`,
      https: "on",
      uri: "/pretty/link?a=1",
      xdebug: "xdebugEnabled" in options,
      isSent: true,
    });
    // Visitors use the site's domain, without this port.
    const request = get({ port: services[server]!.port, path: "/menu", headers: { Host: "shop.local" } });
    const [redirection] = (await once(request, "response")) as [IncomingMessage];
    expect(redirection.headers.location).toMatch(/^(http:\/\/shop\.local)?\/menu\/$/);
  });

  test.each(["nginx", "apache"])("%s runs no page for a name that is not the site's", async (server) => {
    const { port } = services[server]!;
    const askAs = async (host: string) => {
      const [response] = (await once(get({ port, headers: { Host: host } }), "response")) as [IncomingMessage];
      response.destroy();
      return [host, response.statusCode];
    };
    const own = ["LOCALHOST", "[::1]", "shop.local", "blog.Shop.local", "bakery.local"].map(
      (name) => `${name}:${port}`,
    );
    const foreign = ["example.test", "myshop.local", "shop.local.example.test", "example.test."];
    const cases = [
      // Visitors through the router and live links don't name a port.
      ...["example.test", ...own].map((host) => [host, 200]),
      ...foreign.map((name) => [`${name}:${port}`, 403]),
    ];
    expect(await Promise.all(cases.map(([host]) => askAs(host as string)))).toEqual(cases);
  });

  test("who has left does not pass for the site's user, who has the same port for another server", async () => {
    const { bin, configPath, env } = services.php!;
    const otherPort = services.mailpit!.ports!.WEB![0]!;
    const own = connect(otherPort, "127.0.0.1");
    await once(own, "connect");
    const isSomebodyElse = async (serverPort: number, address = "127.0.0.1") => {
      const request = { REMOTE_ADDR: address, REMOTE_PORT: own.localPort, SERVER_ADDR: address };
      const json = JSON.stringify({ ...request, SERVER_PORT: serverPort });
      const code =
        "include ini_get('auto_prepend_file'); $_SERVER += json_decode($argv[1], true); echo json_encode(orvel_is_somebody_else());";
      const args = ["-c", join(configPath, "php.ini"), "-r", code, json];
      return (await promisify(execFile)(bin!.php!, args, { env })).stdout;
    };
    expect([await isSomebodyElse(otherPort), await isSomebodyElse(services.nginx!.port!)]).toEqual(["false", "true"]);
    // Of a server that takes both kinds of addresses at one port.
    expect(await isSomebodyElse(otherPort, "::ffff:127.0.0.1")).toBe("false");
    // Apache gives the port that the visitor has written.
    writeRecord({ services: { apache: services.apache } });
    expect(await isSomebodyElse(otherPort)).toBe("true");
    writeRecord();
    own.destroy();
  });

  test("PHP's own server lets people sign in too, beside Apache", async () => {
    const { bin, configPath, env } = services.php!;
    writeRecord({ services: { apache: services.apache } });
    writeFileSync(join(sitePath, "app/public/wp-login.php"), "");
    const [port] = await findFreePorts(1);
    const address = `127.0.0.1:${port}`;
    const args = ["-c", join(configPath, "php.ini"), "-S", address, "-t", join(sitePath, "app/public")];
    const server = spawn(bin!.php!, args, { env, stdio: "ignore" });
    onTestFinished(() => void server.kill());
    await expect.poll(async () => (await fetch(`http://${address}/wp-login.php`)).status).toBe(200);
    writeRecord();
  });

  test("by the database's port nobody is root, and no statement writes a page", async () => {
    const { bin, configPath, port } = services.mariadb!;
    const query = async (statement: string, ...account: string[]) => {
      const args = [
        `--defaults-file=${join(configPath, "my.cnf")}`,
        ...account,
        "--skip-column-names",
        "-e",
        statement,
      ];
      return (await promisify(execFile)(bin!.mysql!, args)).stdout;
    };
    const byPort = ["--protocol=tcp", "--host=127.0.0.1", `--port=${port}`];
    await expect(query("SELECT 1", ...byPort)).rejects.toThrow("not allowed to connect");

    await query("CREATE USER ann@127.0.0.1 IDENTIFIED BY 'bread'");
    expect(await query("SELECT 1", ...byPort, "--user=ann", "--password=bread")).toBe("1\n");
    const writing = query(`SELECT 1 INTO OUTFILE '${join(folder, "page.php")}'`);
    await expect(writing).rejects.toThrow("--secure-file-priv");
  });

  test("MariaDB finds the programs that upgrade the tables of an older version", async () => {
    const { bin, configPath } = services.mariadb!;
    const args = [`--defaults-file=${join(configPath, "my.cnf")}`, "--force"];
    const { stdout } = await promisify(execFile)(bin!.mysql_upgrade!, args);
    expect(stdout).toMatch(/FLUSH PRIVILEGES'\nOK\n$/);
  });

  test("the page of the mail catcher shows what PHP sends, as it comes", async () => {
    const inbox = await browser.newPage();
    await inbox.goto(`http://localhost:${services.mailpit!.ports!.WEB![0]}`);
    const mails = inbox.getByRole("link", { name: "Bread" });
    const before = await mails.count();
    await ask("nginx", "/");
    await mails.nth(before).waitFor();
    await inbox.getByRole("heading", { name: "Bread" }).waitFor();
    expect(await inbox.getByRole("tabpanel").textContent()).toBe("Fresh.\n");
  });

  test("no other user of this machine can have PHP run something, or get to the database", () => {
    expect(statSync(services.php!.socket!).mode & 0o007).toBe(0);
    expect(statSync(dirname(services.mariadb!.socket!)).mode & 0o007).toBe(0);
  });

  test("PHP knows its extensions without the configuration of a site", async () => {
    const { bin, env } = services.php!;
    const code = "echo extension_loaded('mysqli') && extension_loaded('gd') ? 'all' : 'none';";
    const output = await promisify(execFile)(bin!.php!, ["-r", code], { env });
    expect(output).toEqual({ stdout: "all", stderr: "" });
  });

  test("servers need no libraries of the system that its next release may lack", async () => {
    const { apache, mariadb, php } = services;
    const programs = [apache, mariadb].flatMap((service) => Object.values(service!.bin!));
    const { stdout: needed } = await promisify(execFile)("ldd", programs);
    // This has those of its extensions, too.
    const args = ["-r", "readfile('/proc/self/maps');"];
    const { stdout: loaded } = await promisify(execFile)(php!.bin!.php!, args, { env: php!.env });
    const names = Array.from((needed + loaded).matchAll(/ \/(?:usr\/)?lib\S*\/([a-z_+]+)\S*\.so/g), ([, name]) => name);
    expect(new Set(names)).toEqual(new Set(["libc", "libgcc_s", "libm", "libresolv", "libstdc++", "ld"]));
  });

  test.runIf("multiSite" in options)("nginx finds the files of WordPress below each site of a network", async () => {
    expect(await (await ask("nginx", "/blog/wp-style.css")).text()).toBe("i {}");
  });
});

import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { hasIPv6 } from "../../../node/hasIPv6.ts";
import type { Logger } from "../../../shared/logging.ts";
import { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { VuzererorService } from "../servicePackages/VuzererorService.ts";
import { VuzererorServicesService } from "../servicePackages/VuzererorServicesService.ts";
import { ConfigTemplatesService } from "./ConfigTemplatesService.ts";

let folder: string;
let site: Site;
const logError = vi.fn<Logger["error"]>();
const logger = {
  info() {},
  debug() {},
  error: logError as Logger["error"],
  child: () => logger,
} as Partial<Logger> as Logger;
const vuzererorServices = new VuzererorServicesService();
const configTemplates = new ConfigTemplatesService({ orvelLogger: logger, vuzererorServices });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-templates-"));
  processContext.homePath = folder;
  processContext.shellPaths = { appPath: "/app", resourcesPath: "/opt/Orvel", userDataPath: join(folder, "user") };
  site = new Site({ id: "abc", name: "Ann's <blog>", path: "~/Sites/blog/", services: {} });
});
afterEach(() => rmSync(folder, { recursive: true }));

/** Gives the site a service with these templates. */
function addService(serviceName: string, templates: Record<string, string>, variables = {}): void {
  class TestService extends VuzererorService {
    readonly serviceName = serviceName;
    readonly label = serviceName;
    readonly binVersion = "8.4.0";
    override get configTemplatePath() {
      return "/package/conf";
    }
    override get configVariables() {
      return variables;
    }
    override get bins() {
      return { [process.platform]: { [serviceName]: `/packages/${serviceName}'s` } };
    }
  }
  vuzererorServices.registerService(TestService, serviceName, "8.4.0");
  site.services[serviceName] = { version: "8.4.0", ports: { SMTP: [10_002] } };
  for (const [name, text] of Object.entries(templates)) {
    const path = join(site.paths.confTemplates, serviceName, name);
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, text);
  }
}

const read = (name: string) => readFileSync(join(site.paths.conf, name), "utf8");

test("a site's templates become configuration, at any depth and with every value as it is", async () => {
  const templates = {
    "nginx.conf.hbs": 'root "{{site.path}}"; # {{site.name}}{{#if os.windows}} Windows{{/if}}',
    "sites/one.conf.hbs": "listen {{port}};",
    "mime.types": "text/html {{html}}",
    ".hidden": "",
  };
  addService("nginx", templates, { port: 10_000, site: "mine" });
  const shared = join(folder, "shared");
  mkdirSync(shared);
  writeFileSync(join(shared, "gzip.conf.hbs"), "gzip on;");
  symlinkSync(shared, join(site.paths.confTemplates, "nginx", "shared"));
  await configTemplates.compileServiceConfigs(site);
  expect(read("nginx/nginx.conf")).toBe(`root "${folder}/Sites/blog"; # Ann's <blog>`);
  expect(read("nginx/sites/one.conf")).toBe("listen 10000;");
  expect(read("nginx/mime.types")).toBe("text/html {{html}}");
  expect(read("nginx/shared/gzip.conf")).toBe("gzip on;");
  expect(readdirSync(join(site.paths.conf, "nginx"))).not.toContain(".hidden");
});

test("a folder without templates is copied as it is", async () => {
  addService("custom", { ".options": "x", "deep/plain.conf": "{{x}}" });
  await configTemplates.compileServiceConfigs(site);
  expect([read("custom/.options"), read("custom/deep/plain.conf")]).toEqual(["x", "{{x}}"]);
});

test("a service with a broken template keeps no other from its configuration", async () => {
  addService("apache", { "httpd.conf.hbs": "{{#if}" });
  addService(
    "mysql",
    { "my.cnf.hbs": "[mysqld]\ndefault_authentication_plugin=mysql_native_password\nport={{port}}" },
    { port: 3 },
  );
  await configTemplates.compileServiceConfigs(site);
  expect(read("mysql/my.cnf")).toBe("[mysqld]\nport=3");
  expect(logError).toHaveBeenCalledWith("Error compiling service configs for apache: ", expect.anything());
});

test.each([
  ["ends too early", "a\n{{#if x}\nb", "line 2: Parse error on line 2:\na{{#if x}b\n--------^"],
  ["closes what it has not opened", "a\n\n{{#if x}}{{/each}}", "line 3: if doesn't match each - 3:3"],
  ["asks for what is not there", "a\n{{upper x}}", 'line 2: Missing helper: "upper"'],
])("people learn in which line a template %s", async (_, template, reason) => {
  addService("apache", { "httpd.conf.hbs": template });
  const errors = await configTemplates.compileServiceConfigs(site);
  const path = join(site.paths.confTemplates, "apache", "httpd.conf.hbs");
  expect(errors.map(({ message }) => message)).toEqual([`${path}, ${reason}`]);
});

test("PHP runs the application's own file first, and older templates reach the mail catcher of today", async () => {
  addService("mailpit", {});
  const phpIni = "[PHP]\nauto_prepend_file =\nsendmail_path = '{{mail.mailhogPath}}' {{mail.mailhogSmtpAddr}}";
  addService("php", { "php.ini.hbs": phpIni }, { mail: { mailhogPath: "old", mailhogSmtpAddr: "old" } });
  await configTemplates.compileServiceConfigs(site);
  expect(read("php/php.ini")).toBe(
    `[PHP]\nauto_prepend_file="/opt/Orvel/orvel-bootstrap.php"\nsendmail_path = '/packages/mailpit\\'s' 127.0.0.1:10002`,
  );
});

test.runIf(hasIPv6())("sites from before also listen where browsers look for localhost first", async () => {
  const template = "listen 127.0.0.1:{{port}};";
  addService("nginx", { "site.conf.hbs": template }, { port: 10_002 });
  await configTemplates.compileServiceConfigs(site);
  expect(read("nginx/site.conf")).toBe("listen 127.0.0.1:10002; listen [::1]:10002;");
  expect(readFileSync(join(site.paths.confTemplates, "nginx", "site.conf.hbs"), "utf8")).toBe(template);
});

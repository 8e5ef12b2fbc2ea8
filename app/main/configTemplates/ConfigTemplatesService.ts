import { existsSync } from "node:fs";
import { copyFile, mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { dirname, join, relative, sep } from "node:path";
import type Handlebars from "handlebars";
import { formatHomePath } from "../../shared/helpers/formatHomePath.ts";
import { getSafePath } from "../../shared/helpers/getSafePath.ts";
import type { Logger } from "../../shared/logging.ts";
import type { Site } from "../../shared/models/Site.ts";
import { processContext } from "../../shared/processContext.ts";
import { copyDirectory } from "../_helpers/files/copyDirectory.ts";
import { holdsContent } from "../_helpers/files/holdsContent.ts";
import type { Services } from "../serviceContainer/Services.ts";
import type { VuzererorService } from "../vuzererorServices/VuzererorService.ts";
import { sendMailsToPort, setAutoPrependFile, stripRemovedOptions } from "./configPatches.ts";
import { deepSafePath } from "./deepSafePath.ts";

type Variables = Record<string, unknown>;

const templateEnding = ".hbs";
const require = createRequire(import.meta.url);

/** Makes the configuration that a site's servers read, out of the templates that the site keeps in its folder. */
export class ConfigTemplatesService {
  readonly #vuzererorServices: Services["vuzererorServices"];
  readonly #logger: Logger;
  readonly deepSafePath = deepSafePath;

  constructor({ orvelLogger, vuzererorServices }: Pick<Services, "orvelLogger" | "vuzererorServices">) {
    this.#vuzererorServices = vuzererorServices;
    this.#logger = orvelLogger.child({ thread: "main", class: "ConfigTemplatesService" });
  }

  /** A service whose templates fail runs with the configuration that it has, and the others go on. */
  async compileServiceConfigs(site: Site): Promise<void> {
    this.#logger.info("Compiling service configs...");
    const compile = async (service: VuzererorService) => {
      try {
        if (service.configTemplatePath) await this.#compileService(site, service);
      } catch (error) {
        this.#logger.error(`Error compiling service configs for ${service.serviceName}: `, { error });
      }
    };
    await Promise.all(this.#vuzererorServices.getSiteServices(site).map(compile));
  }

  /** Renders each template into the same place of the output folder and copies the other files there. */
  async compileConfigTemplates(
    site: Site,
    templatesFolder: string,
    outputFolder: string,
    variables: Variables = {},
  ): Promise<void> {
    const context = this.deepSafePath({
      ...variables,
      os: { windows: process.platform === "win32" },
      site: { ...site.toJSON(), path: formatHomePath(site.path) },
    });
    const files = await listFiles(templatesFolder);
    const first = files.slice(0, 10);
    this.#logger.debug("Compiling templates.", { templatesFolder, outputFolder, count: files.length, first });
    if (!files.some(isTemplate)) {
      try {
        await copyDirectory(templatesFolder, outputFolder);
        return;
      } catch (error) {
        if (files.length === 0) throw error;
        // What can't be copied may be a hidden file that no server reads.
        this.#logger.error("Could not copy a whole configuration folder.", { error });
      }
    }
    const results = await Promise.allSettled(
      files.map((file) => compileFile(join(templatesFolder, file), join(outputFolder, file), context)),
    );
    for (const [index, result] of results.entries()) {
      if (result.status === "fulfilled") continue;
      this.#logger.error("Could not make a configuration file.", { template: join(templatesFolder, files[index]!) });
      throw result.reason;
    }
  }

  /** On the configuration of a MySQL server. */
  async stripRemovedMysqlOptions({ binVersion, configPath }: VuzererorService): Promise<void> {
    const path = join(configPath, "my.cnf");
    if (!existsSync(path)) return;
    const text = await readFile(path, "utf8");
    const stripped = stripRemovedOptions(text, binVersion);
    if (stripped !== text) await writeFile(path, stripped);
  }

  async useSmtpOnWindows(site: Site, php: VuzererorService): Promise<void> {
    if (process.platform !== "win32") return;
    const { path, text } = await readPhpIni(php);
    await writeFile(path, sendMailsToPort(text, this.#getMailCatcher(site)?.ports?.SMTP?.[0]));
  }

  /** Makes PHP run the application's own file before every script. */
  async injectPhpAutoPrepend(_site: Site, php: VuzererorService): Promise<void> {
    const { path, text } = await readPhpIni(php);
    const bootstrapPath = join(getSafePath(processContext.shellPaths!.resourcesPath), "orvel-bootstrap.php");
    const changed = setAutoPrependFile(text, bootstrapPath.replaceAll(sep, "/"));
    if (changed) await writeFile(path, changed);
    else this.#logger.warn(`Cannot add Orvel's auto_prepend_file as it was already found in "${path}"`);
  }

  async #compileService(site: Site, service: VuzererorService): Promise<void> {
    const { serviceName, siteConfigTemplatePath, configPath, configVariables } = service;
    const isPhp = serviceName === "php";
    const variables = isPhp ? this.#renewMailVariables(site, configVariables) : configVariables;
    await this.compileConfigTemplates(site, siteConfigTemplatePath, configPath, variables);
    if (isPhp) {
      await this.injectPhpAutoPrepend(site, service);
      await this.useSmtpOnWindows(site, service);
    }
    if (serviceName === "mysql") await this.stripRemovedMysqlOptions(service);
  }

  /** Older PHP packages name the mail catcher of their time. */
  #renewMailVariables(site: Site, variables: Variables): Variables {
    const { mail } = variables;
    if (typeof mail !== "object" || mail === null || !("mailhogSmtpAddr" in mail)) return variables;
    const mailCatcher = this.#getMailCatcher(site);
    return {
      ...variables,
      mail: {
        mailhogPath: (mailCatcher?.bin?.mailpit ?? "").replaceAll("'", "\\'"),
        mailhogSmtpAddr: `127.0.0.1:${mailCatcher?.ports?.SMTP?.[0] ?? ""}`,
      },
    };
  }

  #getMailCatcher(site: Site): VuzererorService | null {
    return this.#vuzererorServices.getSiteService(site, "mailpit");
  }
}

const isTemplate = (file: string): boolean => file.endsWith(templateEnding);

/** All files at any depth, by their paths in the folder. What a file manager or an editor hides there is left out. */
async function listFiles(folder: string): Promise<string[]> {
  if (!existsSync(folder)) return [];
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  return entries
    .filter((entry) => !entry.isDirectory())
    .map((entry) => relative(folder, join(entry.parentPath, entry.name)))
    .filter((path) => !path.split(sep).some((name) => name.startsWith(".")));
}

async function compileFile(source: string, target: string, context: Variables): Promise<void> {
  await mkdir(dirname(target), { recursive: true });
  if (!isTemplate(source)) {
    if (!holdsContent(target, await readFile(source))) await copyFile(source, target);
    return;
  }
  // The package's main entry consists of many files, which take five times as long to load as this one.
  const { compile } = require("handlebars/dist/handlebars.js") as typeof Handlebars;
  const render = compile<Variables>(await readFile(source, "utf8"), { noEscape: true });
  const path = target.slice(0, -templateEnding.length);
  const text = render(context);
  if (!holdsContent(path, text)) await writeFile(path, text);
}

async function readPhpIni({ configPath }: VuzererorService): Promise<{ path: string; text: string }> {
  const path = join(configPath, "php.ini");
  const text = await readFile(path, "utf8");
  if (!text) throw new Error(`PHP ini file not found at "${path}"`);
  return { path, text };
}

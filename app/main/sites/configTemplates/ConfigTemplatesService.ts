import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { dirname, join, sep } from "node:path";
import type Handlebars from "handlebars";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { getSafePath } from "../../../shared/helpers/getSafePath.ts";
import type { Logger } from "../../../shared/logging.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { processContext } from "../../../shared/processContext.ts";
import { copyDirectory } from "../../../node/files/copyDirectory.ts";
import { holdsContent } from "../../../node/files/holdsContent.ts";
import { hasIPv6 } from "../../../node/hasIPv6.ts";
import type { SitesFloor } from "../SitesFloor.ts";
import type { VuzererorService } from "../servicePackages/VuzererorService.ts";
import {
  listenAtIPv6,
  sendMailsToPort,
  keepAutoPrependFile,
  setAutoPrependFile,
  stripRemovedOptions,
} from "./configPatches.ts";
import { deepSafePath } from "./deepSafePath.ts";
import { TemplateError } from "./TemplateError.ts";

type Variables = Record<string, unknown>;

const templateEnding = ".hbs";
const require = createRequire(import.meta.url);

/**
 * Makes the configuration that a site's servers read, out of the templates that the site keeps in its folder. A start
 * waits for these few small files, and each detour through another thread takes longer than reading one.
 */
export class ConfigTemplatesService {
  readonly #vuzererorServices: SitesFloor["vuzererorServices"];
  readonly #logger: Logger;
  readonly deepSafePath = deepSafePath;

  constructor({ orvelLogger, vuzererorServices }: Pick<SitesFloor, "orvelLogger" | "vuzererorServices">) {
    this.#vuzererorServices = vuzererorServices;
    this.#logger = orvelLogger.child({ thread: "main", class: "ConfigTemplatesService" });
  }

  /**
   * A service whose templates fail runs with the configuration that it has, and the others go on. Gives what people can
   * correct in their templates.
   */
  async compileServiceConfigs(site: Site): Promise<TemplateError[]> {
    const templateErrors: TemplateError[] = [];
    this.#logger.info("Compiling service configs...");
    const compile = async (service: VuzererorService) => {
      try {
        if (service.configTemplatePath) await this.#compileService(site, service);
      } catch (error) {
        this.#logger.error(`Error compiling service configs for ${service.serviceName}: `, { error });
        if (error instanceof TemplateError) templateErrors.push(error);
      }
    };
    await Promise.all(this.#vuzererorServices.getSiteServices(site).map(compile));
    return templateErrors;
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
    const files = listFiles(templatesFolder);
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
    for (const file of files) {
      const template = join(templatesFolder, file);
      try {
        compileFile(template, join(outputFolder, file), context);
      } catch (error) {
        this.#logger.error("Could not make a configuration file.", { template });
        throw error;
      }
    }
  }

  /** On the configuration of a MySQL server. */
  stripRemovedMysqlOptions({ binVersion, configPath }: VuzererorService): void {
    const path = join(configPath, "my.cnf");
    if (!existsSync(path)) return;
    const text = readFileSync(path, "utf8");
    const stripped = stripRemovedOptions(text, binVersion);
    if (stripped !== text) writeFileSync(path, stripped);
  }

  useSmtpOnWindows(site: Site, php: VuzererorService): void {
    if (process.platform !== "win32") return;
    const { path, text } = readPhpIni(php);
    writeFileSync(path, sendMailsToPort(text, this.#getMailCatcher(site)?.ports?.SMTP?.[0]));
  }

  /** Makes PHP run the application's own file before every script. */
  injectPhpAutoPrepend(_site: Site, php: VuzererorService): void {
    const { path, text } = readPhpIni(php);
    const bootstrapPath = join(getSafePath(processContext.shellPaths!.resourcesPath), "orvel-bootstrap.php");
    const scriptPath = bootstrapPath.replaceAll(sep, "/");
    const changed = setAutoPrependFile(text, scriptPath);
    if (!changed) {
      this.#logger.warn(`Cannot add Orvel's auto_prepend_file as it was already found in "${path}"`);
      return;
    }
    writeFileSync(path, changed);
    for (const file of listFiles(php.configPath).filter((name) => name.endsWith(".conf"))) {
      const pools = join(php.configPath, file);
      writeFileSync(pools, keepAutoPrependFile(readFileSync(pools, "utf8"), scriptPath));
    }
  }

  async #compileService(site: Site, service: VuzererorService): Promise<void> {
    const { serviceName, siteConfigTemplatePath, configPath, configVariables } = service;
    const isPhp = serviceName === "php";
    const variables = isPhp ? this.#renewMailVariables(site, configVariables) : configVariables;
    await this.compileConfigTemplates(site, siteConfigTemplatePath, configPath, variables);
    if (isPhp) {
      this.injectPhpAutoPrepend(site, service);
      this.useSmtpOnWindows(site, service);
    }
    if (serviceName === "mysql") this.stripRemovedMysqlOptions(service);
    if (["nginx", "apache"].includes(serviceName)) listenEverywhere(service);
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
function listFiles(folder: string): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((path) => !path.split(sep).some((name) => name.startsWith(".")))
    .filter((path) => statSync(join(folder, path), { throwIfNoEntry: false })?.isFile());
}

function compileFile(source: string, target: string, context: Variables): void {
  mkdirSync(dirname(target), { recursive: true });
  if (!isTemplate(source)) {
    if (!holdsContent(target, readFileSync(source))) copyFileSync(source, target);
    return;
  }
  const path = target.slice(0, -templateEnding.length);
  const text = render(source, context);
  if (!holdsContent(path, text)) writeFileSync(path, text);
}

function render(source: string, context: Variables): string {
  const template = readFileSync(source, "utf8");
  try {
    return parseTemplate(template)(context);
  } catch (error) {
    throw new TemplateError(source, template, error);
  }
}

/** Most sites have the same templates, by which they are kept here. */
const parsedTemplates = new Map<string, HandlebarsTemplateDelegate<Variables>>();

function parseTemplate(text: string): HandlebarsTemplateDelegate<Variables> {
  const parsed = parsedTemplates.get(text);
  if (parsed) return parsed;
  // The package's main entry consists of many files, which take five times as long to load as this one.
  const { compile } = require("handlebars/dist/handlebars.js") as typeof Handlebars;
  const template = compile<Variables>(text, { noEscape: true });
  parsedTemplates.set(text, template);
  return template;
}

/** Templates from before name only one address of this machine. */
function listenEverywhere({ configPath, port }: VuzererorService): void {
  if (!port || !hasIPv6()) return;
  for (const path of listFiles(configPath).map((file) => join(configPath, file))) {
    // In an encoding that has a character for every byte.
    const text = readFileSync(path, "latin1");
    const changed = listenAtIPv6(text, port);
    if (changed !== text) writeFileSync(path, changed, "latin1");
  }
}

function readPhpIni({ configPath }: VuzererorService): { path: string; text: string } {
  const path = join(configPath, "php.ini");
  const text = readFileSync(path, "utf8");
  if (!text) throw new Error(`PHP ini file not found at "${path}"`);
  return { path, text };
}

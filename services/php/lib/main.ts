import { existsSync, readFileSync } from "node:fs";
import { basename, join } from "node:path";
import { registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";
import { passOnDebugger } from "./passOnDebugger.ts";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];
const programsPath = join(packagePath, "bin", "linux");
const extensionsPath = join(programsPath, "extensions");

class Php extends VuzererorService {
  readonly serviceName = "php";
  readonly label = "PHP";
  readonly binVersion = binVersion;

  override get bins() {
    return { linux: { php: join(programsPath, "php"), "php-fpm": join(programsPath, "php-fpm") } };
  }

  override get $PATHs() {
    return { linux: programsPath };
  }

  get extensionsDir() {
    return { linux: extensionsPath };
  }

  override get configTemplatePath() {
    return join(packagePath, "conf");
  }

  override get requiredPorts() {
    return { cgi: 1 };
  }

  override get socket() {
    return join(this.runPath, "php-fpm.sock");
  }

  /** Nearly all extensions are separate files. PHP finds them through these variables. */
  override get env() {
    return {
      PHP_INI_SCAN_DIR: join(programsPath, "conf.d"),
      ORVEL_PHP_EXTENSIONS: extensionsPath,
    };
  }

  override get siteShellStartupPOSIX() {
    return Object.entries(this.env)
      .map(([name, value]) => `export ${name}=${quoteForShell(value)}\n`)
      .join("");
  }

  override get configVariables() {
    const database = this._vuzererorServices.getSiteServiceByRole(this._site, "db");
    return {
      isRoot: process.getuid?.() === 0,
      program: this.bin!["php-fpm"]!,
      run: escapeText(this.runPath),
      logs: escapeText(this.logsPath),
      socket: escapeText(this.socket),
      databaseSocket: escapeText(database?.socket ?? ""),
      sendmail: escapeText(this.#sendmailCommand),
      smtpPort: this.#mailCatcher?.ports?.SMTP?.[0],
      xdebugEnabled: Boolean(this._site.xdebugEnabled),
    };
  }

  override start() {
    // Not in the template, since sites keep the templates that they have.
    const debuggerArgs = this._site.xdebugEnabled
      ? ["-d", `xdebug.client_host=unix://${this.#openDebuggerSocket()}`, ...this.#debuggerStart]
      : [];
    // Pages may show PHP's environment, and others may see the pages. So PHP gets few of the user's variables.
    const { HOME, LANG, LC_ALL, LOGNAME, PATH, TMPDIR, TZ, USER } = process.env;
    const asRoot = process.getuid?.() === 0 ? ["--allow-to-run-as-root"] : [];
    return [
      {
        name: "php-fpm",
        binPath: this.bin!["php-fpm"]!,
        args: ["--nodaemonize", ...asRoot, ...debuggerArgs, "--fpm-config", join(this.configPath, "php-fpm.conf")],
        env: { HOME, LANG, LC_ALL, LOGNAME, PATH, TMPDIR, TZ, USER, ...this.env, PHPRC: this.configPath },
      },
    ];
  }

  /** Debuggers stop at every page, unless the site's own configuration says when. */
  get #debuggerStart(): string[] {
    const path = join(this.configPath, "php.ini");
    const configuration = existsSync(path) ? readFileSync(path, "utf8") : "";
    return /^\s*xdebug\.start_with_request\b/m.test(configuration) ? [] : ["-d", "xdebug.start_with_request=yes"];
  }

  #openDebuggerSocket(): string {
    const path = join(this.runPath, "xdebug.sock");
    passOnDebugger(path);
    return path;
  }

  get #mailCatcher() {
    return this._vuzererorServices.getSiteService(this._site, "mailpit");
  }

  get #sendmailCommand(): string {
    const program = this.#mailCatcher?.bin?.mailpit;
    return program
      ? `${quoteForShell(program)} sendmail -t --smtp-addr 127.0.0.1:${this.#mailCatcher?.ports?.SMTP?.[0]}`
      : "";
  }
}

/** Escapes text for double quotes. */
function escapeText(text: string): string {
  return text.replace(/[\\"$]/g, "\\$&");
}

function quoteForShell(text: string): string {
  return `'${text.replaceAll("'", `'\\''`)}'`;
}

const register = () => registerVuzererorService(Php, "php", binVersion);
export { register as "module.exports" };

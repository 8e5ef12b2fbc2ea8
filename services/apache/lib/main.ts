import { rmSync } from "node:fs";
import { basename, join, relative } from "node:path";
import { registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";
import { hasIPv6 } from "../../../app/node/hasIPv6.ts";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];
const programsPath = join(packagePath, "bin", "linux");

class Apache extends VuzererorService {
  readonly serviceName = "apache";
  readonly label = "Apache";
  readonly binVersion = binVersion;

  override get bins() {
    return { linux: { httpd: join(programsPath, "httpd") } };
  }

  override get configTemplatePath() {
    return join(packagePath, "conf");
  }

  override get requiredPorts() {
    return { HTTP: 1 };
  }

  override get configVariables() {
    const phpSocket = this._vuzererorServices.getSiteServiceByRole(this._site, "php")?.socket;
    const { webRoot } = this._site.paths;
    return {
      port: this.port,
      hasIPv6: hasIPv6(),
      modules: escapeText(join(programsPath, "modules")),
      conf: escapeText(this.configPath),
      run: escapeText(this.runPath),
      logs: escapeText(this.logsPath),
      webRoot: escapeText(webRoot),
      // Wildcards can't be escaped here, but `?` matches any single character.
      webRootPattern: escapeText(webRoot.replace(/[*[\]]/g, "?")),
      // Apache cuts the path off at some characters. Only the folders above can contain them, so use a relative path.
      phpSocket: phpSocket ? relative(this.runPath, phpSocket) : "",
    };
  }

  override start() {
    // After a power failure, it may be empty or name what is another program by now. Then Apache would not start.
    rmSync(join(this.runPath, "httpd.pid"), { force: true });
    const args = ["-f", join(this.configPath, "httpd.conf"), "-DFOREGROUND"];
    const httpd = { name: "httpd", binPath: this.bin!.httpd!, args, env: {} };
    return [process.getuid?.() === 0 ? withoutRoot(httpd) : httpd];
  }
}

/**
 * Apache refuses to run as root, and other users can't read sites in root's home folder. So it runs as another user,
 * with the right to read and write root's files.
 */
function withoutRoot<Options extends { binPath: string; args: string[] }>(options: Options): Options {
  const user = ["--reuid=www-data", "--regid=www-data", "--clear-groups"];
  const rights = ["--inh-caps=+dac_override", "--ambient-caps=+dac_override"];
  return { ...options, binPath: "/usr/bin/setpriv", args: [...user, ...rights, options.binPath, ...options.args] };
}

/** Escapes text for double quotes. The template defines a variable that contains the dollar sign. */
function escapeText(text: string): string {
  return text.replace(/[\\"]/g, "\\$&").replaceAll("${", "${dollar}{");
}

const register = () => registerVuzererorService(Apache, "apache", binVersion);
export { register as "module.exports" };

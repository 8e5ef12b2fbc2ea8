import { basename, join } from "node:path";
import { registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";
import { hasIPv6 } from "../../../app/node/hasIPv6.ts";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];

class Nginx extends VuzererorService {
  readonly serviceName = "nginx";
  readonly label = "Nginx";
  readonly binVersion = binVersion;

  override get bins() {
    return { linux: { nginx: join(packagePath, "bin", "linux", "nginx") } };
  }

  override get configTemplatePath() {
    return join(packagePath, "conf");
  }

  override get requiredPorts() {
    return { HTTP: 1 };
  }

  override get configVariables() {
    return {
      isRoot: process.getuid?.() === 0,
      port: this.port,
      hasIPv6: hasIPv6(),
      run: escapeText(this.runPath),
      logs: escapeText(this.logsPath),
      accessLog: escapeValue(join(this.logsPath, "access.log")),
      webRoot: escapeValue(this._site.paths.webRoot),
      phpSocket: escapeValue(this._vuzererorServices.getSiteServiceByRole(this._site, "php")?.socket ?? ""),
      isSubfolderMultisite: this._site.multiSite === "ms-subdir",
    };
  }

  override start() {
    return [
      {
        name: "nginx",
        binPath: this.bin!.nginx!,
        args: ["-c", join(this.configPath, "nginx.conf"), "-p", this.runPath],
        env: {},
      },
    ];
  }
}

/** Escapes text for double quotes. */
function escapeText(text: string): string {
  return text.replace(/[\\"]/g, "\\$&");
}

/** For directives where a dollar sign starts a variable. The template defines a variable that contains the sign. */
function escapeValue(text: string): string {
  return escapeText(text).replaceAll("$", "${dollar}");
}

const register = () => registerVuzererorService(Nginx, "nginx", binVersion);
export { register as "module.exports" };

import { basename, join } from "node:path";
import { registerVuzererorService, VuzererorService } from "@gettarnwell/orvel/main";

const packagePath = join(import.meta.dirname, "..");
const [, binVersion = ""] = /-([\d.]+)/.exec(basename(packagePath)) ?? [];

class Mailpit extends VuzererorService {
  readonly serviceName = "mailpit";
  readonly label = "Mailpit";
  readonly binVersion = binVersion;

  override get bins() {
    return { linux: { mailpit: join(packagePath, "bin", "linux", "mailpit") } };
  }

  override get requiredPorts() {
    return { WEB: 1, SMTP: 1 };
  }

  override start() {
    const { WEB = [], SMTP = [] } = this.ports ?? {};
    return [
      {
        name: "mailpit",
        binPath: this.bin!.mailpit!,
        args: ["serve", `--web-port=${WEB[0]}`, `--smtp-port=${SMTP[0]}`, `--folder=${join(this.runPath, "mails")}`],
        env: { ORVEL_NODE: process.execPath },
      },
    ];
  }
}

const register = () => registerVuzererorService(Mailpit, "mailpit", binVersion);
export { register as "module.exports" };

import { join } from "node:path";
import { Browser } from "./Browser.ts";
import { InstanceLock } from "./InstanceLock.ts";

/** Environment variable that tells a relaunched process to wait until the old one has ended. */
export const RELAUNCHED = "ORVEL_RELAUNCHED";
const WAIT_FOR_LAST_RUN_MS = 30_000;

/** They say on which desktop a process shows its windows. */
const desktopVariables = ["DISPLAY", "WAYLAND_DISPLAY", "XAUTHORITY", "DBUS_SESSION_BUS_ADDRESS"];

type Desktop = Partial<Record<string, string>>;

/** What a second start tells the running instance: its arguments, which is all that older versions know, and its desktop. */
export type SecondStart = (string | Desktop)[];

/**
 * Windows open on the desktop of the latest start. The one of an earlier start may be gone, after a logout, and a start
 * by the command line may have had none.
 */
export function moveToDesktop(desktop: Desktop): void {
  if (!desktop.DISPLAY && !desktop.WAYLAND_DISPLAY) return;
  for (const name of desktopVariables) {
    if (desktop[name]) process.env[name] = desktop[name];
    else delete process.env[name];
  }
}

interface InstanceOptions {
  userDataPath: string;
  productName: string;
  /** In production, `ORVEL_WINDOWS` is ignored. */
  production: boolean;
}

/**
 * What one run of the application begins with: the lock on its settings, and the browser. That takes longest to start, so
 * it can do so before the rest of the desktop layer is even loaded.
 */
export class Instance {
  readonly lock: InstanceLock;
  readonly browser: Browser;
  /** Only print the windows' addresses. Whoever started the application opens them. */
  readonly areWindowsOpenedByAddress: boolean;

  constructor({ userDataPath, productName, production }: InstanceOptions) {
    this.lock = new InstanceLock(userDataPath);
    this.browser = new Browser(join(userDataPath, "browser"), productName);
    this.areWindowsOpenedByAddress = !production && process.env.ORVEL_WINDOWS === "address";
  }

  /** Returns false if another instance has the settings. That one then hears of this one. */
  begin(): boolean {
    const patienceMs = process.env[RELAUNCHED] ? WAIT_FOR_LAST_RUN_MS : 0;
    delete process.env[RELAUNCHED];
    const desktop = Object.fromEntries(desktopVariables.map((name) => [name, process.env[name]]));
    const start: SecondStart = [...process.argv, desktop];
    if (!this.lock.take(JSON.stringify(start), patienceMs)) return false;
    this.startBrowser();
    return true;
  }

  /** If it can't start, the first window reports it. */
  startBrowser(): void {
    if (!this.areWindowsOpenedByAddress) this.browser.start().catch(() => undefined);
  }
}

import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { Site } from "../../../shared/models/Site.ts";
import { getLogger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import type { DesktopShell } from "../../../shell/shell.ts";
import { execPromise } from "../../../node/commands/execPromise.ts";
import { ErrorHandlerService } from "../../platform/app/ErrorHandlerService.ts";
import { SiteShellEntryService } from "./SiteShellEntryService.ts";
import { useShell } from "./testing/useShell.ts";

const resourcesPath = join(import.meta.dirname, "../../../../extraResources");
const shells = ["/bin/sh", "/bin/bash", "/usr/bin/zsh", "/usr/bin/fish"].filter((path) => existsSync(path));

let folder: string;
let site: Site;

function install(place: string, name: string, script: string): void {
  mkdirSync(join(folder, place), { recursive: true });
  writeFileSync(join(folder, place, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
}

/** Fake terminals that write down their arguments. */
function installTerminals(...names: string[]): void {
  for (const name of names) install("terminals", name, `printf '%s\\n' "\${0##*/}" "$@" >"$HOME/call"`);
}

const readCall = () => readFileSync(join(folder, "call"), "utf8").trim().split("\n");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel 'shell' \"$HOME\" "));
  processContext.shellPaths = { appPath: folder, resourcesPath, userDataPath: folder };
  processContext.homePath = folder;
  const name = `it's "50%" $(touch x) \`touch x\` & %PATH% !x \\n\n\x1b]0;\x07🥖`;
  site = new Site({ id: "shop", name, path: join(folder, "my `touch x` & $site"), services: {} });
  mkdirSync(site.paths.webRoot, { recursive: true });
  vi.stubEnv("PATH", join(folder, "terminals"));
  vi.stubEnv("HOME", folder);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

function createService(defaultTerminal = "") {
  const php = { configPath: "/run/php", $PATH: join(folder, "php"), siteShellStartupPOSIX: "export KIND=bread" };
  const database = { configPath: "/run/db", $PATH: join(folder, "database"), env: { LIBRARIES: "/db/lib" } };
  const messages = new Messages();
  const showErrorBox = vi.fn<(title: string, content: string) => void>();
  const desktopShell = { messages, dialogs: { showErrorBox } } as unknown as DesktopShell;
  const service = new SiteShellEntryService({
    addIpcAsyncListener: () => {},
    desktopShell,
    errorHandler: new ErrorHandlerService({ desktopShell, orvelLogger: getLogger({}) }),
    siteData: { getSite: (id: string) => (id === site.id ? site : null) },
    userData: { get: () => ({ defaultTerminal }) },
    vuzererorServices: { getSiteServiceByRole: (_site: Site, role: string) => (role === "php" ? php : database) },
  } as unknown as ConstructorParameters<typeof SiteShellEntryService>[0]);
  service.listen();
  return { service, messages, showErrorBox };
}

test.each(shells)("in %s the site's programs come first, whatever the user's start files say", async (shell) => {
  installTerminals("gnome-terminal");
  install("php", "php", "echo PHP of the site");
  install("database", "mysql", "echo MySQL of the site");
  for (const name of ["php", "mysql"]) install("other", name, "echo another one");
  for (const name of [".bashrc", ".zshrc"]) writeFileSync(join(folder, name), 'PATH="$HOME/other:$PATH"; MINE=own');
  mkdirSync(join(folder, ".config", "fish"), { recursive: true });
  writeFileSync(join(folder, ".config", "fish", "config.fish"), "set -gx PATH $HOME/other $PATH; set MINE own");

  await createService().service.launch(site, "export FIRST='custom text'");
  const [terminal, option, script] = readCall();
  expect([terminal, option, script]).toEqual(["gnome-terminal", "--", join(folder, "ssh-entry", "shop.sh")]);
  const line = 'pwd; php; mysql; echo "$KIND $FIRST $MINE $LIBRARIES $PHPRC $NODE_ENV."';
  const environment = { HOME: folder, PATH: "/usr/bin:/bin", SHELL: shell, NODE_ENV: "test" };
  const output = await useShell(script!, environment, line);
  expect(output).toContain(`\x1b]0;it's "50%" $(touch x) \`touch x\` & %PATH% !x \\n ]0; 🥖 Shell\x07`);
  expect(output).toMatch(/WP-CLI: {3}PHP of the site\n.*\n.*\nMySQL: {4}MySQL of the site\n----\n/);
  const own = shell === "/bin/sh" ? "" : "own";
  const answers = [
    site.paths.webRoot,
    "PHP of the site",
    "MySQL of the site",
    `bread custom text ${own} /db/lib: /run/php .`,
  ];
  expect(output).toContain(answers.join("\n"));
  expect(existsSync(join(folder, "x")) || existsSync(join(site.paths.webRoot, "x"))).toBe(false);
});

test("the site's programs stay when the user's start file goes on with another shell", async () => {
  installTerminals("gnome-terminal");
  install("php", "php", "echo PHP of the site");
  writeFileSync(join(folder, ".bashrc"), "exec /bin/sh");
  await createService().service.launch(site);
  const environment = { HOME: folder, PATH: "/usr/bin:/bin", SHELL: "/bin/bash" };
  expect(await useShell(readCall()[2]!, environment, "echo; php")).toContain("\nPHP of the site\n");
});

test("a window's request opens the first terminal that is there, or tells that there is none", async () => {
  const { messages, showErrorBox } = createService();
  messages.emit("siteShellEntry:launch", { id: "shop" });
  await expect
    .poll(() => showErrorBox.mock.calls)
    .toEqual([["Uh-oh! Unable to open the site shell.", expect.stringContaining("No terminal was found")]]);
  installTerminals("x-terminal-emulator", "xterm");
  messages.emit("siteShellEntry:launch", { id: "shop" });
  await expect.poll(readCall).toEqual(["x-terminal-emulator", "-e", join(folder, "ssh-entry", "shop.sh")]);
  messages.emit("siteShellEntry:launch", { id: "../shop" });
  await expect.poll(() => showErrorBox.mock.calls.length).toBe(2);
});

test("on macOS a chosen terminal gets a launcher that nobody else can have written", async () => {
  vi.stubGlobal("process", { ...process, platform: "darwin" });
  installTerminals("open", "osascript");
  await createService("iTerm 2").service.launch(site);
  const [, option, terminal, launcher] = readCall();
  expect([option, terminal]).toEqual(["-a", "iTerm 2"]);
  expect(statSync(dirname(launcher!)).mode & 0o777).toBe(0o700);
  const script = join(folder, "ssh-entry", "shop.sh");
  writeFileSync(script, "#!/bin/sh\necho opened", { mode: 0o755 });
  // The launcher asks for zsh, which isn't installed everywhere. Bash reads it the same way.
  expect(await execPromise("/bin/bash", [launcher!])).toBe("opened");
  rmSync(dirname(launcher!), { recursive: true });

  await createService("Terminal").service.launch(site);
  expect(readCall()[0]).toBe("osascript");
});

test("on Windows the shell is that of the system, or Git Bash if the user has it", async () => {
  vi.stubGlobal("process", { ...process, platform: "win32" });
  vi.stubEnv("ProgramFiles", join(folder, "programs"));
  install("terminals", "powershell", `printf '%s\\n' "$@" "$ORVEL_SITE_SHELL" >"$HOME/call"`);
  const { service } = createService("cmd");
  await service.launch(site);
  expect(readCall().slice(2)).toEqual([
    `Start-Process cmd.exe '/K @"%ORVEL_SITE_SHELL%"'`,
    join(folder, "ssh-entry", "shop.bat"),
  ]);
  const { service: bashService, messages, showErrorBox } = createService("gitBash");
  messages.emit("siteShellEntry:launch", { id: "shop" });
  await expect
    .poll(() => showErrorBox.mock.lastCall?.[1])
    .toMatch(/^Could not find git-bash.exe in .*\n\nYou can choose another terminal/);
  expect(service.getAvailableTerminals()).toEqual([]);
  install("programs/Git", "git-bash.exe", 'printf "%s" "$@" >"$HOME/call"');
  await bashService.launch(site);
  expect([readCall(), service.getAvailableTerminals()]).toEqual([[join(folder, "ssh-entry", "shop.sh")], ["gitBash"]]);
});

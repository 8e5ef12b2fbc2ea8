import { execFileSync } from "node:child_process";
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getLogger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { Services } from "../../start/Services.ts";
import { CliInstaller } from "./CliInstaller.ts";

const templatePath = join(import.meta.dirname, "..", "..", "..", "cli", "orvel-cli.sh");
const client = `console.log(JSON.stringify([process.env.ORVELWP_USER_DATA_PATH, ...process.argv.slice(2)]))`;

let home: string;
let installer: CliInstaller;
const track = vi.fn<(status?: string) => void>();

beforeEach(() => {
  // A home folder whose name would break a script if it were not escaped.
  home = join(mkdtempSync(join(tmpdir(), "orvel-install-")), '$HOME `id` $& "it\'s" 100% \\ é');
  const appPath = join(home, "app");
  mkdirSync(join(appPath, "cli"), { recursive: true });
  copyFileSync(templatePath, join(appPath, "cli", "orvel-cli.sh"));
  writeFileSync(join(appPath, "cli", "orvelwp.js"), client);
  symlinkSync(process.execPath, join(home, "node"));
  processContext.shellPaths = { appPath, resourcesPath: home, userDataPath: join(home, "Orvel") };
  vi.stubEnv("SHELL", "/bin/bash");
  installer = new CliInstaller({
    analyticsV2: { trackEventWithStatus: () => track },
    env: { userHome: home, shellExecutablePath: join(home, "node") },
    orvelLogger: getLogger({}),
  } as unknown as Services);
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
  rmSync(join(home, ".."), { recursive: true });
});

test("the installed command runs the client wherever it all lies, also through links", async () => {
  const { installed, installPath, onPath } = await installer.install();
  expect([installed, installPath, onPath]).toEqual([true, join(home, "Orvel", "bin"), false]);
  symlinkSync(join("Orvel", "bin", "orvelwp"), join(home, "first"));
  symlinkSync(join(home, "first"), join(home, "second"));
  const output = execFileSync(join(home, "second"), ["list", "a  b", "$c"], { encoding: "utf8" });
  expect(JSON.parse(output)).toEqual([join(home, "Orvel"), "list", "a  b", "$c"]);

  // The way a new terminal finds it.
  const profile = join(home, ".bashrc");
  const found = execFileSync("/bin/bash", ["-c", '. "$0"; command -v orvelwp', profile], { encoding: "utf8" });
  expect(found).toBe(`${join(installPath, "orvelwp")}\n`);
  expect(track.mock.calls).toEqual([["start"], ["success"]]);
});

test("a profile gets one line, and is byte for byte the old one when the command is gone", async () => {
  const profile = join(home, ".bashrc");
  const content = Buffer.from("# caf\xe9\ntext='a\n\n\n\nb'\n", "latin1");
  writeFileSync(profile, content);
  await installer.install();
  const withLine = readFileSync(profile);
  await installer.install();
  expect(readFileSync(profile)).toEqual(withLine);
  writeFileSync(join(home, ".profile"), withLine);

  expect(await installer.uninstall()).toMatchObject({ installed: false });
  expect(readFileSync(profile)).toEqual(content);
  expect(readFileSync(join(home, ".profile"))).toEqual(content);
});

test.each([
  ["linux", "/bin/bash", [".profile"], ".bashrc"],
  ["linux", "/bin/zsh", [], ".zshrc"],
  ["linux", "", [], ".bashrc"],
  ["linux", "/usr/bin/fish", [], ".config/fish/config.fish"],
  ["darwin", "/bin/bash", [], ".bash_profile"],
  ["darwin", "/bin/bash", [".profile"], ".profile"],
  ["darwin", "/bin/tcsh", [], ".zshrc"],
])("on %s with the shell %j and %j the line goes into %s", async (platform, shell, existing, expected) => {
  vi.stubEnv("SHELL", shell);
  vi.stubGlobal("process", { ...process, platform, env: process.env });
  for (const name of existing) writeFileSync(join(home, name), "");
  await installer.install();
  const line = readFileSync(join(home, expected), "utf8");
  expect(line).toMatch(shell.endsWith("fish") ? /^\nfish_add_path ".*"\n$/ : /^\nexport PATH=".*":\$PATH\n$/);
  await installer.uninstall();
  expect(readFileSync(join(home, expected), "utf8")).toBe("");
});

test("a launcher that isn't there is a failure", async () => {
  rmSync(join(home, "app", "cli", "orvel-cli.sh"));
  await expect(installer.install()).rejects.toThrow("Could not find the CLI launcher to install at");
  expect(track).toHaveBeenLastCalledWith("failure");
});

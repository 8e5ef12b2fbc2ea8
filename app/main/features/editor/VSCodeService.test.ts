import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { processContext } from "../../../shared/processContext.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import { VSCodeService } from "./VSCodeService.ts";

let folder: string;
let messages: Messages;
let isInstalled: () => unknown;
const logger = { info: vi.fn<(message: string) => void>(), error: vi.fn<(message: string) => void>() };

/** A fake program that writes down its arguments. */
const install = (name: string, end = "") =>
  writeFileSync(
    join(folder, "bin", name),
    `#!/bin/sh\nprintf '%s\\n' "$@" "mode:$NODE_ENV" >"${folder}/call"\n${end}`,
    { mode: 0o755 },
  );
const readCall = () => readFileSync(join(folder, "call"), "utf8").trim().split("\n");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "orvel-editor-"));
  mkdirSync(join(folder, "bin"));
  processContext.homePath = join(folder, "home");
  vi.stubEnv("PATH", join(folder, "bin"));
  vi.clearAllMocks();
  messages = new Messages();
  const service = new VSCodeService({
    addIpcAsyncListener: (_channel: string, handler: () => unknown) => (isInstalled = handler),
    desktopShell: { messages },
    orvelLogger: { child: () => logger },
  } as unknown as ConstructorParameters<typeof VSCodeService>[0]);
  service.listen();
});
afterEach(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
  rmSync(folder, { recursive: true });
});

test.each([
  ["linux", "code", ["-n"]],
  ["darwin", "open", ["-n", "-b", "com.microsoft.VSCode", "--args"]],
])(
  "on %s the editor opens exactly the site's folder, without the application's mode",
  async (platform, program, options) => {
    vi.stubGlobal("process", { ...process, platform });
    install(program);
    expect(await isInstalled()).toBe(true);
    messages.emit("vsCode:launch", { path: `~/Orvel Sites/it's "$(id)" & \`id\`/` });
    const site = join(folder, "home", "Orvel Sites", `it's "$(id)" & \`id\``);
    await expect.poll(readCall).toEqual([...options, join(site, "app", "public"), "mode:"]);
    await expect.poll(() => logger.info.mock.calls).toEqual([[`Opening project directory in VS Code: ${site}`]]);
  },
);

test("without the editor nothing happens, and one that fails is in the log", async () => {
  expect(await isInstalled()).toBe(false);
  messages.emit("vsCode:launch", { path: "/site" });
  install("code", '[ "$1" = --version ]');
  messages.emit("vsCode:launch", { path: "/site" });
  await expect.poll(() => logger.error.mock.calls).toEqual([[expect.stringContaining("Failed to open VS Code: ")]]);
});

/*
 * Checks which program gets a web page and how the browsers of each system are found. The service
 * runs against a mocked shell and a settings object in memory, while the three finders read real
 * files below a temporary folder. The command-line programs they call are replaced by small shell
 * scripts in that folder's `bin`, which comes first in `PATH`. The platform is passed in or
 * follows from the finder, so the cases for all three systems run on one machine that has
 * `/bin/sh`.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { delimiter, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import type { ShellDesktop, ShellWindows } from "../../../shell/shell.ts";
import type { Services } from "../../start/Services.ts";
import { BrowserManagerService } from "./BrowserManagerService.ts";
import { findLinuxBrowsers } from "./findLinuxBrowsers.ts";
import { findMacBrowsers } from "./findMacBrowsers.ts";
import { findWindowsBrowsers } from "./findWindowsBrowsers.ts";

let folder: string;
let settings: object;
/**
 * Without an implementation it returns undefined, which the service takes for success. A test that
 * needs a failure has to set it up.
 */
const openExternal = vi.fn<ShellDesktop["openExternal"]>();
const openOutside = vi.fn<ShellWindows["openOutside"]>();

beforeEach(() => {
  openExternal.mockReset();
  settings = {};
  folder = mkdtempSync(join(tmpdir(), "orvel-browsers-"));
  mkdirSync(join(folder, "bin"));
  // The rest of `PATH` stays, because the scripts themselves need `cat` and `sleep`.
  vi.stubEnv("PATH", join(folder, "bin") + delimiter + process.env.PATH);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/**
 * `get` reads the variable at each call, so a test may replace `settings` after it has created the
 * service. `set` ignores the record's name and replaces the whole object. There is no
 * `addIpcAsyncListener`, so `listen` can't be called here.
 */
function createService(platform: string): BrowserManagerService {
  const userData = { get: () => settings, set: (_name: string, data: object) => (settings = data) };
  const services = { desktopShell: { desktop: { openExternal }, windows: { openOutside } }, orvelLogger, userData };
  return new BrowserManagerService(services as unknown as Services, platform);
}

/**
 * The quotes around the first `END` keep the shell from expanding anything in the output, so
 * backslashes and dollar signs arrive as written. The script ignores its arguments, and a second
 * call with the same name replaces it.
 */
function addProgram(name: string, output: string): void {
  writeFileSync(join(folder, "bin", name), `#!/bin/sh\ncat <<'END'\n${output}\nEND\n`, { mode: 0o755 });
}

test.each([
  "file:///etc/passwd",
  "smb://server/share",
  "tarnwell-orvel://x",
  "--new-window",
  "javascript:alert(1)",
  "",
])("%j is no web address and reaches no program", async (address) => {
  await createService("linux").openInBrowser(address);
  expect(openExternal).not.toHaveBeenCalled();
});

// The third column is what follows the address in the call: nothing for `Default`, otherwise one
// array with the program and its arguments. `Chrome` is a name from earlier versions and is
// translated for Linux, while `vivaldi` isn't in that table and passes unchanged.
test.each([
  ["linux", "Default", []],
  ["linux", "vivaldi", [["vivaldi"]]],
  ["linux", "Chrome", [["google-chrome"]]],
  ["linux", "flatpak:org.example.Browser", [["flatpak", "run", "org.example.Browser"]]],
  ["linux", "snap:chromium", [["snap", "run", "chromium"]]],
  ["win32", "C:\\Programs\\browser.exe", [["C:\\Programs\\browser.exe"]]],
])("on %s, the choice of %s opens a page with %j", async (platform, defaultBrowser, program) => {
  settings = { defaultBrowser };
  await createService(platform).openInBrowser("https://orvel.example/?a=1&b=2");
  // Comparing all calls also shows that the service did not fall back to a second attempt.
  expect(openExternal.mock.calls).toEqual([["https://orvel.example/?a=1&b=2", ...program]]);
});

test("without a choice, or if the chosen browser is gone, the system's default browser opens", async () => {
  settings = { defaultTerminal: "cmd" };
  const service = createService("linux");
  await service.openInBrowser("http://shop.local");
  // The missing choice is written back, and the other settings of the same record must survive
  // that.
  expect(settings).toEqual({ defaultTerminal: "cmd", defaultBrowser: "Default" });

  settings = { defaultBrowser: "gone" };
  // Only the next call fails. That is the one with the program `gone`, so the attempt without a
  // program succeeds.
  openExternal.mockRejectedValueOnce(new Error("ENOENT"));
  await service.openInBrowser("http://shop.local");
  expect(openExternal.mock.calls).toEqual([
    ["http://shop.local"],
    ["http://shop.local", ["gone"]],
    ["http://shop.local"],
  ]);
});

test("while a test drives the application, pages open in a window that it can see", async () => {
  // The service checks the mode at each call, so the variable must be set before the page is
  // opened.
  vi.stubEnv("UI_AUTOMATION_USER_DATA_DIR", folder);
  await createService("linux").openInBrowser("http://shop.local/");
  expect(openOutside).toHaveBeenCalledWith("http://shop.local/", { width: 800, height: 600 });
  expect(openExternal).not.toHaveBeenCalled();
});

test("on macOS, a browser that is starting gets its pages only when it can open them in its first window", async () => {
  settings = { defaultBrowser: "/Applications/One.app" };
  // The real `open -W` runs as long as the browser does. Two seconds outlast the 900 ms that the
  // service waits after a start, so the browser still counts as running when the first page goes
  // out.
  writeFileSync(join(folder, "bin", "open"), "#!/bin/sh\nexec sleep 2\n", { mode: 0o755 });
  const service = createService("darwin");
  // The first call marks the browser as started before it waits for anything. The second call
  // finds that mark, skips the delay and hands over its page at once, so the second address comes
  // first in the list below.
  await Promise.all(["http://first.local", "http://second.local"].map((address) => service.openInBrowser(address)));
  const program = ["/Applications/One.app"];
  expect(openExternal.mock.calls).toEqual([
    ["http://second.local", program],
    ["http://first.local", program],
  ]);
});

test("on Linux, browsers come from the desktop's menu, Flatpak and Snap", async () => {
  const entries = join(folder, ".local/share/applications");
  mkdirSync(entries, { recursive: true });
  const add = (name: string, ...lines: string[]) =>
    writeFileSync(join(entries, `${name}.desktop`), ["[Desktop Entry]", ...lines].join("\n"));
  const handler = "MimeType=text/html;x-scheme-handler/http;";
  // The name of the action must not replace that of the entry, and `/opt/one/test-one %U` must
  // shrink to `test-one`.
  add("test-one", "Name=Test One", "Exec=/opt/one/test-one %U", handler, "[Action]", "Name=New Window");
  add("test-hidden", "Name=Test Hidden", "Exec=test-hidden", "NoDisplay=true", handler);
  add("test-editor", "Name=Test Editor", "Exec=test-editor");
  // This entry handles web addresses, but it is left out because its command starts with
  // `flatpak`, whose programs are listed separately.
  add("test-pak", "Name=Test Pak", "Exec=/usr/bin/flatpak run org.test.Pak", handler);
  addProgram("flatpak", "org.test.Librewolf\tTest Wolf\norg.test.Paint\tPaint");
  addProgram("snap", "Name  Version\ntest-opera  1.0\ncore  2");
  // The finder also searches the system's own folders. The filter drops the browsers that are
  // really installed on the machine that runs the test.
  const found = (await findLinuxBrowsers(folder)).filter(({ appId }) => appId.includes("test"));
  expect(found).toEqual([
    { name: "Test One", appId: "test-one" },
    { name: "Test Wolf", appId: "flatpak:org.test.Librewolf" },
    { name: "test-opera", appId: "snap:test-opera" },
  ]);
});

test("on Windows, browsers come from the registry", async () => {
  addProgram(
    "powershell",
    JSON.stringify([
      { Name: "Quoted", Command: '"C:\\Programs\\Quoted Browser\\quoted.exe" --single "%1"' },
      { Name: "Plain", Command: "C:\\plain.exe -url %1" },
      { Name: "Nameless", Command: "" },
      { Name: "Internet Explorer", Command: "C:\\old.exe" },
    ]),
  );
  expect(await findWindowsBrowsers()).toEqual([
    { name: "Quoted", appId: "C:\\Programs\\Quoted Browser\\quoted.exe" },
    { name: "Plain", appId: "C:\\plain.exe" },
    { name: "Nameless", appId: "Nameless" },
  ]);
  // One browser may also arrive as a bare object instead of a list.
  addProgram("powershell", '{"Name":"Only","Command":"C:\\\\only.exe"}');
  expect(await findWindowsBrowsers()).toEqual([{ name: "Only", appId: "C:\\only.exe" }]);
  // Output that isn't JSON must give an empty list and not an error.
  addProgram("powershell", "Access denied");
  expect(await findWindowsBrowsers()).toEqual([]);
});

test("on macOS, browsers are applications that open web addresses and pages", async () => {
  const add = (path: string, list: object) => {
    mkdirSync(join(folder, "Applications", path, "Contents"), { recursive: true });
    writeFileSync(join(folder, "Applications", path, "Contents", "Info.plist"), JSON.stringify(list));
  };
  // All of these applications claim HTML documents, so only the schemes, `LSUIElement` and the
  // folder make a difference between them.
  const opens = (...schemes: string[]) => ({
    CFBundleURLTypes: [{ CFBundleURLSchemes: schemes }],
    CFBundleDocumentTypes: [{ CFBundleTypeName: "HTML document" }],
  });
  add("One.app", { CFBundleName: "Browser One", ...opens("http", "https") });
  // Without `CFBundleName`, the name comes from the file: `Two.app` becomes `Two`. It also lies
  // one folder deeper than the others.
  add("Tools/Two.app", opens("https", "http"));
  add("Mail.app", opens("mailto", "http"));
  add("Helper.app", { LSUIElement: "1", ...opens("http", "https") });
  // The fifth argument of the finder's call is the path of the list. The file already contains
  // JSON, so printing it is enough.
  writeFileSync(join(folder, "bin", "plutil"), '#!/bin/sh\ncat "$5"\n', { mode: 0o755 });
  const found = await findMacBrowsers([join(folder, "Applications"), join(folder, "missing")]);
  // The comparison by name makes the order in which the folder is read irrelevant. The second
  // folder doesn't exist and must not spoil the search.
  expect(Object.fromEntries(found.map(({ name, appId }) => [name, appId.slice(folder.length)]))).toEqual({
    "Browser One": "/Applications/One.app",
    Two: "/Applications/Tools/Two.app",
  });
});

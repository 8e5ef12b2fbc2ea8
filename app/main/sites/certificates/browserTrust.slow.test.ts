import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, test, vi } from "vitest";
import { findBrowser } from "../../../shell/main/findBrowser.ts";
import { listBrowserTrustCommands } from "./browserTrust.ts";
import { createCertificate } from "./createCertificate.ts";

test.runIf(process.platform === "linux").each([
  ["that has warned of it", true, ""],
  ["that has never shown a secure page", false, ""],
  ["in a snap", true, "snap/chromium/current"],
  ["in a new snap", false, "snap/chromium/current"],
])("a browser %s shows a trusted site without a warning", async (_name, isUsed, place) => {
  vi.stubEnv("XDG_DATA_HOME", "");
  const home = mkdtempSync(join(tmpdir(), "orvel-trust-"));
  const browserHome = join(home, place);
  mkdirSync(browserHome, { recursive: true });
  const { certificate, key } = createCertificate(["shop.local", "*.shop.local"]);
  const server = createServer({ cert: certificate, key }, (_request, response) => response.end("<title>Shop</title>"));
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;

  const readTitle = async () => {
    const browser = await chromium.launch({
      executablePath: findBrowser()!,
      env: { ...process.env, HOME: browserHome },
      args: ["--host-resolver-rules=MAP *.local 127.0.0.1", "--disable-gpu", "--disable-quic"],
    });
    const page = await browser.newPage();
    await page.goto(`https://www.shop.local:${port}`).catch(() => {});
    const title = await page.title();
    await browser.close();
    return title;
  };

  const firstTitle = isUsed && (await readTitle());
  expect(firstTitle).not.toBe("Shop");
  const path = join(home, "shop.crt");
  writeFileSync(path, certificate);
  for (const [command, ...args] of listBrowserTrustCommands(home, "shop.local", path)) execFileSync(command!, args);
  expect(await readTitle()).toBe("Shop");
  server.close();
  rmSync(home, { recursive: true, maxRetries: 5 });
  vi.unstubAllEnvs();
});

import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { expect, test } from "vitest";
import { findBrowser } from "../app/shell/main/findBrowser.ts";
import { askOrvel } from "./support/askOrvel.ts";
import { createSite } from "./support/createSite.ts";
import { findFreePorts } from "./support/findFreePorts.ts";
import { Orvel } from "./support/startOrvel.ts";

/** Shows what WordPress needs to know about a visit. */
const page = `<?php
  echo $_SERVER["HTTP_HOST"], " ", $_SERVER["HTTPS"] ?? "plain", " from ", $_SERVER["HTTP_X_FORWARDED_FOR"];`;

test("sites are opened by their domains, until the application ends", async () => {
  const [http, https] = await findFreePorts(2);
  await using orvel = await Orvel.start({ environment: { ORVEL_ROUTER_PORTS: `${http},${https}` } });
  await orvel.nextWindow();
  for (const id of ["one", "two"]) await createSite(orvel, id, { "index.php": page });
  await askOrvel(orvel, `mutation { startSites(ids: ["one", "two"]) { id } }`);

  const browser = await chromium.launch({
    executablePath: findBrowser()!,
    args: ["--disable-gpu", "--disable-quic", "--host-resolver-rules=MAP *.local 127.0.0.1"],
  });
  const context = await browser.newContext({ ignoreHTTPSErrors: true });
  const open = async (address: string) => {
    const opened = await context.newPage();
    await opened.goto(address);
    return await opened.textContent("body");
  };
  expect(await open(`http://one.local:${http}`)).toBe("one.local plain from 127.0.0.1");
  expect(await open(`https://www.two.local:${https}`)).toBe("www.two.local on from 127.0.0.1");

  const names = ["one.local", "www.one.local", "two.local", "www.two.local"];
  const lines = names.flatMap((name) => [`::1 ${name} #Orvel Site`, `127.0.0.1 ${name} #Orvel Site`]);
  await expect
    .poll(() => readFile(join(orvel.home, "hosts"), "utf8"))
    .toBe(["127.0.0.1 localhost", "", "## Orvel - Start ##", ...lines, "## Orvel - End ##", ""].join("\n"));

  orvel.process.kill("SIGTERM");
  await orvel.ended();
  await expect(open(`http://one.local:${http}`)).rejects.toThrow("ERR_CONNECTION_REFUSED");
  await browser.close();
});

import { EventEmitter, once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { captureException as captureInWindow } from "../../../renderer/_helpers/errorReporting.ts";
import { endpoints } from "../../../shared/constants/endpoints.ts";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { MessageBus } from "../../../shell/shell.ts";
import { UserData } from "../app/UserData.ts";
import { detectAntivirus } from "./detectAntivirus.ts";
import { startErrorReporting, updateErrorReportingUser } from "./errorReporting.ts";
import { captureException, type ErrorReport, errorReportingClient } from "./errorReportingClient.ts";

const shippedAddress = endpoints.errorReports;
let userDataPath: string;
let status = 200;
let received: { headers: IncomingHttpHeaders; report: ErrorReport }[] = [];

const service = createServer((request, response) => {
  void text(request).then((body) => {
    received.push({ headers: request.headers, report: JSON.parse(body) as ErrorReport });
    response.writeHead(status).end();
  });
});

beforeEach(async () => {
  userDataPath = mkdtempSync(join(tmpdir(), "orvel-reports-"));
  processContext.shellPaths = {
    userDataPath,
    appPath: join(import.meta.dirname, "../../.."),
    resourcesPath: join(import.meta.dirname, "../../../../extraResources"),
  };
  processContext.orvelVersion = "10.2.0";
  processContext.machineInfo = { id: "machine-1" };
  processContext.userInfo = { email: "ann@example.com" };
  received = [];
  status = 200;
  await once(service.listen(0, "127.0.0.1"), "listening");
  endpoints.errorReports = `http://key@127.0.0.1:${(service.address() as AddressInfo).port}/1`;
});

afterEach(async () => {
  errorReportingClient.close();
  endpoints.errorReports = shippedAddress;
  service.closeAllConnections();
  await new Promise((closed) => service.close(closed));
  rmSync(userDataPath, { recursive: true });
});

/** A message bus that passes the same arguments as the real one: first the sender, then those of the message. */
function start(): EventEmitter {
  const bus = new EventEmitter();
  startErrorReporting(bus as unknown as MessageBus);
  return bus;
}

async function nextReport() {
  await expect.poll(() => received).not.toEqual([]);
  return received.shift()!;
}

test("a report says what happened and to whom, without private folders, passwords and long texts", async () => {
  UserData.set("error-reporting", { enabled: true });
  start();
  await updateErrorReportingUser();
  const cause = new Error(`wp --dbpass="${"x ".repeat(600)}" failed`);
  const error = new TypeError(`No file ${userDataPath}/sites.json ${"y".repeat(2000)}`, { cause });
  const eventId = captureException(error);

  const { headers, report } = await nextReport();
  expect(headers.authorization).toBe("Bearer key");
  expect(report).toMatchObject({
    eventId,
    release: "10.2.0+dev",
    environment: "dev",
    user: { id: "machine-1", email: "ann@example.com" },
    exceptions: [
      { type: "TypeError", value: expect.stringMatching(/^No file %%userDataPath%%\/sites\.json y+$/) as string },
      { type: "Error", value: "wp --dbpass=[REDACTED] failed" },
    ],
  });
  expect(report.exceptions[0]?.value).toHaveLength(1000);
  expect(report.exceptions[0]?.frames[0]?.module).toBe(
    "%%appPath%%/main/platform/errorReporting/errorReporting.test.ts",
  );
});

test("nothing leaves the machine until the user agrees, and nothing more once the user withdraws", async () => {
  const bus = start();
  captureException(new Error("before"));
  UserData.set("error-reporting", { enabled: true });
  bus.emit("reinitSentry", null);
  captureException(new Error("write EPIPE"));
  captureException("only a text");
  expect((await nextReport()).report).toMatchObject({ message: "only a text", exceptions: [] });

  UserData.set("error-reporting", { enabled: false });
  bus.emit("reinitSentry", null);
  captureException(new Error("after"));
  // Beta builds always send reports. The next report is "beta", which shows that "after" was not sent.
  processContext.orvelVersion = "10.2.0+orvel-beta-7017";
  bus.emit("reinitSentry", null);
  captureException(new Error("beta"));
  expect((await nextReport()).report).toMatchObject({
    release: "10.2.0+orvel-beta-7017",
    environment: "beta",
    exceptions: [{ value: "beta" }],
  });
  expect(received).toEqual([]);
});

test("what nobody has caught is reported without anyone asking", async () => {
  UserData.set("error-reporting", { enabled: true });
  start();
  (process as EventEmitter).emit("uncaughtExceptionMonitor", new Error("nobody cares"), "uncaughtException");
  expect((await nextReport()).report.exceptions[0]?.value).toBe("nobody cares");
});

test("errors of windows go the same way, under the id that the window was given", async () => {
  UserData.set("error-reporting", { enabled: true });
  const bus = start();
  connectBroadcast({
    toWindow: () => {},
    toMainProcess: (channel, args) => bus.emit(channel, {}, ...(JSON.parse(args) as unknown[])),
  });
  const eventId = captureInWindow(new RangeError("too far"));
  expect((await nextReport()).report).toMatchObject({
    eventId,
    exceptions: [{ type: "RangeError", value: "too far" }],
  });
});

test("a failing service is no failure of the application, and a storm of errors no storm of requests", async () => {
  UserData.set("error-reporting", { enabled: true });
  start();
  status = 500;
  for (let count = 0; count < 200; count++) captureException(new Error("again"));
  await expect.poll(() => received).toHaveLength(20);
  status = 200;
  await vi.waitFor(() => {
    captureException(new Error("later"));
    expect(received.at(-1)?.report.exceptions[0]?.value).toBe("later");
  }, 20_000);
});

test("antivirus products are known by their whole name or by the word virus, on Windows only", async () => {
  const names = ["avg", "Norton Utilities", "Some AntiVirus 12", null, "Sophos"];
  const list = () => Promise.resolve(names.map((DisplayName) => ({ DisplayName, DisplayVersion: "1" })));
  expect((await detectAntivirus("win32", list)).map(({ name }) => name)).toEqual([
    "avg",
    "Some AntiVirus 12",
    "Sophos",
  ]);
  expect(await detectAntivirus("linux", list)).toEqual([]);
});

import { createHash } from "node:crypto";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createServer, type RequestListener, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import type { ReadableStream } from "node:stream/web";
import { gzipSync } from "node:zlib";
import { create, WriteEntry } from "tar";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { connectBroadcast } from "../../../shared/ipc/sendIPCEvent.ts";
import type { DownloadItem } from "../../../shared/types/DownloadItem.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { ErrorHandlerService } from "../app/ErrorHandlerService.ts";
import { HttpGateway } from "../http/HttpGateway.ts";
import { setServiceContainer } from "../serviceContainer/getServiceContainer.ts";
import type { ServiceContainer } from "../serviceContainer/ServiceContainer.ts";
import type { Services } from "../../start/Services.ts";
import { DownloaderQueue } from "./DownloaderQueue.ts";
import { DownloaderService } from "./DownloaderService.ts";

const messages = new Messages();
const showErrorBox = vi.fn<(title: string, content: string) => void>();
const requests = vi.fn<(url: string) => void>();
const answers: Record<string, RequestListener> = {};
let server: Server;
let folder: string;
let queue: DownloaderQueue;
let updates: [items: DownloadItem[], siteId: string | null][];

beforeAll(async () => {
  const services = { desktopShell: { messages, dialogs: { showErrorBox } }, orvelLogger } as unknown as Services;
  Object.assign(services, { errorHandler: new ErrorHandlerService(services) });
  setServiceContainer({ services } as unknown as ServiceContainer);
  connectBroadcast({
    toWindow: (channel, args) => {
      if (channel === `downloaderQueue.${queue.id}.update`) updates.push(JSON.parse(args) as (typeof updates)[0]);
    },
    toMainProcess: (channel, args) => messages.emitJson(channel, args),
  });
  server = createServer((request, response) => {
    requests(request.url!);
    answers[request.url!]!(request, response);
  }).listen(0, "127.0.0.1");
  await once(server, "listening");
});
afterAll(() => {
  server.close().closeAllConnections();
});
beforeEach((context) => {
  folder = mkdtempSync(join(tmpdir(), "orvel-downloads-"));
  queue = DownloaderQueue.getInstance(new HttpGateway({}), context.task.id, "site");
  updates = [];
  vi.clearAllMocks();
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** Lets the server offer a file, and returns the queue item that downloads it to the folder. */
function item(name: string, answer: Buffer | string | RequestListener, more: Partial<DownloadItem> = {}) {
  answers[`/${name}`] = typeof answer === "function" ? answer : (_, response) => response.end(answer);
  const { port } = server.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}/${name}`;
  return { label: name, url, size: 10, extract: false, dest: join(folder, name), ...more };
}

async function archive(...entries: (string | ConstructorParameters<typeof WriteEntry>[0])[]): Promise<Buffer> {
  const parts = entries.map((entry) => {
    if (typeof entry === "string") return new WriteEntry({ path: entry, mode: 0o755 }, `content of ${entry}`);
    return new WriteEntry(entry);
  });
  return await buffer(create({ preservePaths: true }, parts) as ReadableStream);
}

const written = () => readdirSync(folder, { encoding: "utf8", recursive: true }).toSorted();
const states = () => updates.map(([items]) => items.map(({ status }) => status).join(" "));
const cancel = () => messages.emit(`downloaderQueue.${queue.id}.cancel`);
const md5 = (content: Buffer | string) => createHash("md5").update(content).digest("hex");

test("files come one after the other, and windows see how far they are", async () => {
  await queue.run();
  expect(updates).toEqual([]);

  const { promise: answered, resolve: answer } = Promise.withResolvers<ServerResponse>();
  queue.addItem(
    item("first", (_, response) => {
      response.writeHead(200, { "content-length": 8 }).write("half");
      answer(response);
    }),
  );
  queue.addItem(item("second", "whole", { md5Hash: md5("whole") }));
  const run = queue.run();
  const response = await answered;
  const hasHalf = () => written().some((path) => path.endsWith("first") && statSync(join(folder, path)).size === 4);
  await expect.poll(hasHalf).toBe(true);
  setTimeout(() => response.end("half"), 100);
  await run;

  expect(readFileSync(join(folder, "first"), "utf8")).toBe("halfhalf");
  expect(written()).toEqual(["first", "second"]);
  expect([...new Set(states())]).toEqual([
    "waiting",
    "waiting waiting",
    "in-progress waiting",
    "done waiting",
    "done in-progress",
    "done done",
    "",
  ]);
  expect(updates).toContainEqual([
    [expect.objectContaining({ progress: 50, downloaded: 4, size: 8 }), expect.anything()],
    "site",
  ]);
  expect(queue.queue).toEqual([]);
});

test.each([
  ["plain", (bytes: Buffer) => bytes],
  ["compressed", gzipSync],
])("a %s archive is unpacked, and a folder that is there keeps its other files", async (_, pack) => {
  const bytes = pack(
    await archive(
      "package/package.json",
      "package/bin/linux/._php",
      "package/bin/linux/php-8",
      { path: "package/bin/linux/php", type: "SymbolicLink", linkpath: "php-8" },
      { path: "package/bin/linux/cli", type: "SymbolicLink", linkpath: "php" },
      { path: "package/bin/linux/copy", type: "Link", linkpath: "package/bin/linux/php-8" },
    ),
  );
  mkdirSync(join(folder, "php", "bin", "darwin"), { recursive: true });
  writeFileSync(join(folder, "php", "package.json"), "old");
  // In some files, there is more data after the end of the archive.
  const file = pack === gzipSync ? bytes : Buffer.concat([bytes, Buffer.alloc(300_000)]);
  queue.addItem(item("php", file, { extract: true, md5Hash: md5(file) }));
  await queue.run();

  const programs = ["cli", "copy", "php", "php-8"].map((name) => `php/bin/linux/${name}`);
  expect(written()).toEqual(["php", "php/bin", "php/bin/darwin", "php/bin/linux", ...programs, "php/package.json"]);
  expect(readFileSync(join(folder, "php", "package.json"), "utf8")).toBe("content of package/package.json");
  expect(readFileSync(join(folder, programs[0]!), "utf8")).toBe("content of package/bin/linux/php-8");
  expect(statSync(join(folder, programs[0]!)).mode & 0o777).toBe(0o755);
});

const failures: [string, Buffer | string | RequestListener, Partial<DownloadItem>, string, string?][] = [
  ["a page that tells of an error", (_, response) => response.writeHead(404).end("gone"), {}, "status 404"],
  [
    "a transfer that is cut off",
    (_, response) => response.writeHead(200, { "content-length": 9 }).write("half", () => response.destroy()),
    {},
    "The connection ended",
  ],
  [
    "a wrong digest",
    "other",
    { md5Hash: md5("expected") },
    "not the expected one",
    "Whoops! It looks like the downloaded file doesn't match the one we were expecting (hash mismatch).",
  ],
  ["no archive", "<html>Please sign in</html>".repeat(99), { extract: true }, "can't be unpacked"],
  ["half an archive", gzipSync(await archive("a", "b")).subarray(0, -20), { extract: true }, "unexpected end"],
  ["a file beside the folder", await archive("a", "../evil"), { extract: true }, 'because of "../evil"'],
  ["a file anywhere", await archive("a", join(tmpdir(), "evil")), { extract: true }, "absolute path"],
  [
    "a link that leads out",
    await archive("a", { path: "link", type: "SymbolicLink", linkpath: "../../.." }),
    { extract: true },
    'because of "link"',
  ],
  [
    "a file behind a link",
    await archive({ path: "b", type: "SymbolicLink", linkpath: "a" }, "a/c", "b/d"),
    { extract: true },
    "can't be unpacked",
  ],
];
const usualDialog = "error when trying to download file. Please contact Tarnwell if this persists.";
test.each(failures)(
  "%s fails the run with one dialog, and the next try works",
  async (_, answer, more, reason, dialog = usualDialog) => {
    mkdirSync(join(folder, "package"));
    writeFileSync(join(folder, "package", "old"), "");
    const onCancel = vi.fn<() => void>();
    queue.addItem({ ...item("package/file", answer, more), onCancel });
    queue.addItem(item("next", ""));
    await expect(queue.run()).rejects.toThrow(reason);

    expect(showErrorBox).toHaveBeenCalledTimes(1);
    expect(showErrorBox.mock.lastCall!.join(" ")).toContain(dialog);
    expect(written()).toEqual(["package", "package/old"]);
    expect(states().slice(-2)).toEqual(["aborted waiting", ""]);
    expect(onCancel).toHaveBeenCalledTimes(1);

    queue.addItem(item("package/file", "good"));
    await queue.run();
    expect(written()).toEqual(["package", "package/file", "package/old"]);
  },
);

test("a server that can't be reached fails the run without a dialog of the queue's", async () => {
  queue.addItem({ ...item("file", ""), url: "http://127.0.0.1:1/" });
  await expect(queue.run()).rejects.toThrow("fetch failed");
  expect(showErrorBox).not.toHaveBeenCalled();
  expect(queue.queue).toEqual([]);
});

test.each([
  [true, "download canceled"],
  [false, undefined],
])("a cancelled item ends the run; with rejectOnCancel %s the caller hears %s", async (rejectOnCancel, message) => {
  queue.addItem(item("endless", (_, response) => response.write("first")));
  queue.addItem(item("next", ""));
  const run = queue.run({ rejectOnCancel }).then(
    () => undefined,
    (error: Error) => error.message,
  );
  await expect.poll(states).toContain("in-progress waiting");
  cancel();
  expect(await run).toBe(message);
  expect(states().slice(-2)).toEqual(["aborted waiting", ""]);
  expect(written()).toEqual([]);
  expect(requests).toHaveBeenCalledTimes(1);
  expect(showErrorBox).not.toHaveBeenCalled();
});

test("a download can be cancelled before its server has answered", async () => {
  queue.addItem(item("silent", () => {}));
  const run = queue.run({ rejectOnCancel: true });
  await expect.poll(() => requests).toHaveBeenCalled();
  cancel();
  await expect(run).rejects.toThrow("download canceled");
  expect(queue.queue).toEqual([]);
});

test("whoever cancels between two files gets no second one", async () => {
  queue.addItem(item("first", "x"));
  queue.addItem(item("second", "y"));
  messages.on(`downloaderQueue.${queue.id}.update`, (_event, [first]: DownloadItem[]) => {
    if (first?.status === "done") cancel();
  });
  await expect(queue.run({ rejectOnCancel: true })).rejects.toThrow("download canceled");
  expect(requests.mock.calls.flat()).toEqual(["/first"]);
});

test("runs take turns, and what two of them need is downloaded once", async () => {
  const shared = item("shared", (_, response) => void setTimeout(() => response.end("x"), 50));
  const endings: string[] = [];
  const run = async (name: string, ...items: ReturnType<typeof item>[]) => {
    for (const each of items) queue.addItem(each);
    await queue.run({ rejectOnCancel: true }).catch((error: Error) => endings.push(error.message));
    endings.push(name);
  };
  await Promise.all([
    run("one", shared, item("one", "")),
    run("two", shared, item("two", "")),
    run("three", shared),
    // This run has no items, so it doesn't have to wait.
    run("four"),
  ]);
  expect(endings).toEqual(["four", "one", "two", "three"]);
  expect(requests.mock.calls.flat()).toEqual(["/shared", "/one", "/two"]);

  // The download fails for all runs that need the file, and for no others.
  const gone = item("gone", (_, response) => response.writeHead(500).end());
  endings.length = 0;
  await Promise.all([run("one", gone), run("two", gone), run("three", shared)]);
  const message = "The server answered with status 500.";
  expect(endings).toEqual([message, "one", message, "two", "three"]);
  expect(showErrorBox).toHaveBeenCalledTimes(1);
});

test("who cancels one site's downloads leaves another site with all that it needs", async () => {
  const start = (siteId: string, ...items: ReturnType<typeof item>[]) => {
    DownloaderQueue.getInstance(new HttpGateway({}), queue.id, siteId);
    for (const each of items) queue.addItem(each);
    return queue.run({ rejectOnCancel: true }).catch((error: Error) => error.message);
  };
  const manifest = item("package", "x");
  const programs = item("programs", (_, response) => response.write("first"));
  const onCancel = () => rmSync(manifest.dest);
  const runs = [start("one", manifest, { ...programs, onCancel } as typeof programs), start("two", manifest, programs)];
  await expect.poll(states).toContain("done in-progress");
  expect(updates.at(-1)![1]).toBe("one");
  item("programs", "y");
  cancel();
  expect(await Promise.all(runs)).toEqual(["download canceled", undefined]);
  expect(written()).toEqual(["package", "programs"]);
  expect(updates.at(-1)).toEqual([[], "two"]);
});

test("builds that ship download over a secure connection only", async () => {
  vi.stubEnv("NODE_ENV", "production");
  queue.addItem(item("file", ""));
  await expect(queue.run()).rejects.toThrow("not a secure one");
  expect(requests).not.toHaveBeenCalled();
});

test("callers can change what windows see of an item, and a queue stays with its site", () => {
  queue.addItem(null as unknown as DownloadItem);
  queue.addItem(item("file", ""));
  queue.updateItem({ url: item("file", "").url }, { status: "importing" });
  expect(states()).toEqual(["waiting", "importing"]);
  expect(DownloaderQueue.getInstance(new HttpGateway({}), queue.id)).toBe(queue);
  expect(queue.siteId).toBe("site");

  const getQueue = vi.fn<(channel: string, answer: (id: string) => DownloadItem[]) => void>();
  const addIpcAsyncListener = getQueue as unknown as Services["addIpcAsyncListener"];
  new DownloaderService({ httpGateway: new HttpGateway({}), addIpcAsyncListener }).listen();
  const [, answer] = getQueue.mock.lastCall!;
  updates = [];
  expect([answer(queue.id), answer("unknown")]).toEqual([[expect.objectContaining({ label: "file" })], []]);
  // Only the event says which site the downloads are for.
  expect(updates).toEqual([[[expect.objectContaining({ label: "file" })], "site"]]);
  queue.clear();
  expect(answer(queue.id)).toEqual([]);
});

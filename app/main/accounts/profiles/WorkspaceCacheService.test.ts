/*
 * Checks the cache of profiles and pictures against a local web server, with a plain object in
 * place of the stored user data. Pictures are saved by direct calls, while profiles travel as
 * messages, which is why `listen` has to run before the tests do. Each test begins with an empty
 * store and looks at the outcome through the cache or in `records` itself.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Outside, startStandIns } from "../../../../test/standIns/startStandIns.ts";
import { orvelLogger } from "../../../node/orvelLogger.ts";
import { Messages } from "../../../shell/main/Messages.ts";
import { WorkspaceCacheService } from "./WorkspaceCacheService.ts";

let outside: Outside<"hub">;
let cache: WorkspaceCacheService;
let messages: Messages;
let records: Record<string, unknown>;

beforeAll(async () => {
  outside = await startStandIns("hub");
});
afterAll(() => outside[Symbol.asyncDispose]());

beforeEach(() => {
  records = {};
  messages = new Messages();
  cache = new WorkspaceCacheService({
    addIpcAsyncListener: () => {},
    desktopShell: { messages },
    orvelLogger,
    userData: {
      get: (name: string, defaults?: unknown) => records[name] ?? defaults,
      set: (name: string, data: unknown) => (records[name] = data),
      remove: (name: string) => delete records[name],
    },
  } as unknown as ConstructorParameters<typeof WorkspaceCacheService>[0]);
  cache.listen();
});

test("only pictures are kept, each for the address from which it came", async () => {
  const { avatars } = outside.hub.addresses;
  const [ann, bea] = [1, 2].map((id) => `${avatars}/${id}?s=96&default=404`) as [string, string];
  await Promise.all([
    cache.saveAvatar("ann", ann),
    cache.saveAvatar("bea", bea),
    cache.saveAvatar("cleo", `${outside.hub.addresses.hub}/account`),
    cache.saveAvatar("dora", "http://127.0.0.1:1/"),
    cache.saveAvatar("eve", "data:image/png;base64,AAAA"),
    cache.saveAvatar("ann-too", ann),
  ]);
  // The type in the prefix comes from the answer's header, and `iVBOR` is how the signature of a
  // PNG begins in base64.
  expect(cache.getAvatar("ann", ann)).toMatch(/^data:image\/png;base64,iVBOR/);
  expect(cache.getAvatar("ann", bea)).toBeNull();
  // Six saves run at once and two entries survive. Neither overwrites the other, because the
  // service reads and writes the record in one step after its last await.
  expect(Object.keys(records["cached-avatar-images"] as object).sort()).toEqual(["ann", "ann-too"]);
});

test("whoever signs out of Tarnwell leaves nothing behind", () => {
  messages.emit("workspaceCacheService:saveProfiles", { username: "ann" }, "user");
  messages.emit("workspaceCacheService:saveProfiles", [{ name: "Ann" }], "hub");
  expect(cache.getProfiles("user")).toEqual({ username: "ann" });
  messages.emit("flushedTarnApiCredentials");
  expect(cache.getProfiles("user")).toBeUndefined();
  // The hub is a separate account, so its profiles outlast a sign-out from Tarnwell.
  expect(cache.getProfiles("hub")).toEqual([{ name: "Ann" }]);
});

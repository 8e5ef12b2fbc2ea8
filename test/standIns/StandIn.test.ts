import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { type Outside, startStandIns } from "./startStandIns.ts";

let outside: Outside<"transferExclusions">;
beforeAll(async () => {
  outside = await startStandIns("transferExclusions");
});
afterAll(() => outside[Symbol.asyncDispose]());
beforeEach(() => outside.transferExclusions.behave());

const route = "GET transferExclusions/";
const ask = (signal?: AbortSignal) => fetch(outside.endpoints.transferExclusions!, { signal: signal ?? null });

test("a service fails as often as it is told, and keeps the requests", async () => {
  const { transferExclusions } = outside;
  transferExclusions.misbehave(route, { status: 503, headers: { "retry-after": "1" } }, 2);
  const answers = [await ask(), await ask(), await ask()];
  expect(answers.map(({ status }) => status)).toEqual([503, 503, 200]);
  expect(await answers[2]!.json()).toEqual(transferExclusions.patterns);
  // Failed requests count too. `behave()` keeps the list, so 3 holds only while no earlier test
  // asks.
  expect(transferExclusions.listRequests(route)).toHaveLength(3);
});

test("the line is lost in the middle of an answer", async () => {
  outside.transferExclusions.misbehave(route, "cut");
  const response = await ask();
  // The headers promise the full length but half the body follows, so only reading it fails.
  expect(response.status).toBe(200);
  await expect(response.text()).rejects.toThrow("terminated");
});

test("an answer comes late, or never", async () => {
  outside.transferExclusions.misbehave(route, { delayMs: 100 });
  const startedAt = performance.now();
  expect((await ask()).status).toBe(200);
  expect(performance.now() - startedAt).toBeGreaterThan(95);
  outside.transferExclusions.misbehave(route, "silence");
  await expect(ask(AbortSignal.timeout(200))).rejects.toThrow("timeout");
});

import { expect, test, vi } from "vitest";
import { PubSub } from "./PubSub.ts";

test("a subscriber gets what is published from its call on, until it ends", async () => {
  const pubsub = new PubSub();
  const isWanted = vi.fn<(payload: string) => boolean>((payload) => payload !== "boring");
  pubsub.publish("news", "too early");
  const subscription = pubsub.subscribe(["news", "weather"], isWanted);
  for (const payload of ["first", "boring"]) pubsub.publish("news", payload);
  pubsub.publish("weather", "second");
  pubsub.publish("sports", "elsewhere");
  expect([await subscription.next(), await subscription.next()]).toEqual([
    { done: false, value: "first" },
    { done: false, value: "second" },
  ]);

  const waiting = subscription.next();
  await subscription.return!();
  pubsub.publish("news", "too late");
  expect([await waiting, await subscription.next()]).toEqual(Array(2).fill({ done: true, value: undefined }));
  expect(isWanted).toHaveBeenCalledTimes(3);
});

test("of paced payloads, the first comes at once and the last always", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const pubsub = new PubSub();
  const received: unknown[] = [];
  void (async () => {
    for await (const payload of pubsub.subscribe("lists")) received.push(payload);
  })();
  for (const payload of ["first", "second", "third"]) pubsub.publishPaced("lists", payload);
  await expect.poll(() => received).toEqual(["first"]);
  vi.runAllTimers();
  await expect.poll(() => received).toEqual(["first", "third"]);
  vi.useRealTimers();
});

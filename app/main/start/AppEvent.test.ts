import { expect, test } from "vitest";
import { AppEvent } from "./AppEvent.ts";

test("services listen in their order, each built at its turn, and a failing one is named", () => {
  const events: string[] = [];
  const service = (name: string) => ({
    get: () => {
      events.push(`${name} built`);
      return { listen: () => events.push(`${name} listens`) };
    },
  });
  const services = Object.defineProperties({}, { router: service("router"), addSite: service("addSite") });
  new AppEvent(services).listen();
  expect(events).toEqual(["addSite built", "addSite listens", "router built", "router listens"]);

  // The getters above are not enumerable, so the spread copies none of them. `ports` is not in the
  // start order and needs no `listen`.
  const failing = { ...services, ports: {}, jobs: { listen: () => expect.unreachable("port taken") } };
  expect(() => new AppEvent(failing).listen()).toThrow("service jobs could not start");
});

import { expect, test } from "vitest";
import { ServiceContainer } from "./ServiceContainer.ts";

interface Toys {
  port: number;
  ports: { first: number };
  router: Router;
  cache: Cache;
}

class Cache {}

class Router {
  readonly ports: Toys["ports"];
  constructor({ ports }: Toys) {
    this.ports = ports;
  }
}

test("each kind of entry is built when it is first read, and as often as its kind says", () => {
  const built: string[] = [];
  const { services } = new ServiceContainer<Toys>({
    port: { value: 80 },
    ports: {
      factory: ({ port }) => {
        built.push("ports");
        return { first: port };
      },
    },
    router: { singleton: Router },
    cache: { transient: Cache },
  });
  expect(built).toEqual([]);
  expect(services.router).toBe(services.router);
  expect(services.router.ports).toBe(services.ports);
  expect(services.ports.first).toBe(80);
  expect(services.cache).not.toBe(services.cache);
  expect(built).toEqual(["ports"]);
});

test("services that need each other are named, and so is one that nobody knows", () => {
  const container = new ServiceContainer<Omit<Toys, "cache">>({
    port: { factory: ({ router }) => router.ports.first },
    ports: { factory: ({ router }) => router.ports },
    router: { factory: ({ ports }) => ({ ports }) },
  });
  expect(() => container.get("port")).toThrow("router → ports → router");
  expect(() => container.get("dns" as "port")).toThrow('no service "dns"');
  expect(container.has("dns")).toBe(false);
});

test("at the end all built services are asked at once, and none holds up the others for long", async () => {
  const asked: string[] = [];
  const ending = (name: string, end: () => unknown) => ({
    factory: () => ({
      onDestroy: () => {
        asked.push(name);
        return end();
      },
    }),
  });
  const container = new ServiceContainer({
    hanging: ending("hanging", () => new Promise(() => {})),
    failing: ending("failing", () => {
      throw new Error("no");
    }),
    slow: ending("slow", () =>
      new Promise((resolve) => setTimeout(resolve, 20)).then(() => asked.push("slow has ended")),
    ),
    neverUsed: ending("neverUsed", () => undefined),
    plain: { value: null },
  });
  const { hanging, failing, slow } = container.services;
  expect([hanging, failing, slow, container.services.plain]).toHaveLength(4);

  await container.destroyAll(200);
  expect(asked).toEqual(["hanging", "failing", "slow", "slow has ended"]);
});

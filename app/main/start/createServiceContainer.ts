import { setServiceContainer } from "../platform/serviceContainer/getServiceContainer.ts";
import { ServiceContainer } from "../platform/serviceContainer/ServiceContainer.ts";
import { createEntries, type StartValues } from "./entries.ts";

/** Called once by start-up. Nothing is built yet. */
export function createServiceContainer(startValues: StartValues): ServiceContainer {
  const container = new ServiceContainer(createEntries(startValues));
  setServiceContainer(container);
  return container;
}

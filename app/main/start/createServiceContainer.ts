import { setServiceContainer } from "../platform/serviceContainer/getServiceContainer.ts";
import { ServiceContainer } from "../platform/serviceContainer/ServiceContainer.ts";
import { createEntries, type StartValues } from "./entries.ts";

/** Called once at start-up. This doesn't create any services yet. */
export function createServiceContainer(startValues: StartValues): ServiceContainer {
  const container = new ServiceContainer(createEntries(startValues));
  setServiceContainer(container);
  return container;
}

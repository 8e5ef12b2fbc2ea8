import { setServiceContainer } from "../platform/serviceContainer/getServiceContainer.ts";
import { ServiceContainer } from "../platform/serviceContainer/ServiceContainer.ts";
import { createEntries, type StartValues } from "./entries.ts";
import type { Services } from "./Services.ts";

/** Called once at start-up. This doesn't create any services yet. */
export function createServiceContainer(startValues: StartValues): ServiceContainer<Services> {
  const container = new ServiceContainer(createEntries(startValues));
  setServiceContainer(container);
  return container;
}

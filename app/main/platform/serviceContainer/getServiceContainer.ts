import type { ServiceContainer } from "./ServiceContainer.ts";

let current: ServiceContainer | undefined;

export function setServiceContainer(container: ServiceContainer): void {
  current = container;
}

/**
 * For add-ons and for helpers that are no services. Stands apart from the container, which loads the services, so that
 * a service's module can load it too.
 */
export function getServiceContainer(): ServiceContainer {
  if (!current) throw new Error("This process has no services, or none yet.");
  return current;
}

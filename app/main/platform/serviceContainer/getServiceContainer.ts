import type { ServiceContainer } from "./ServiceContainer.ts";

let current: ServiceContainer | undefined;

export function setServiceContainer(container: ServiceContainer): void {
  current = container;
}

/**
 * For add-ons, and for helpers that aren't services. This is a separate file, so that a service's module can import it
 * without loading all other services.
 */
export function getServiceContainer(): ServiceContainer {
  if (!current) throw new Error("This process has no services, or none yet.");
  return current;
}

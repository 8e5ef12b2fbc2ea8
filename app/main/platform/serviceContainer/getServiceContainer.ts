import type { PlatformFloor } from "../PlatformFloor.ts";
import type { ServiceContainer } from "./ServiceContainer.ts";

let current: unknown;

export function setServiceContainer<Registry extends PlatformFloor>(container: ServiceContainer<Registry>): void {
  current = container;
}

/**
 * For add-ons, and for helpers that aren't services. These name the floor on which they stand. This is a separate file, so
 * that a service's module can import it without loading all other services.
 */
export function getServiceContainer<Floor extends PlatformFloor = PlatformFloor>(): ServiceContainer<Floor> {
  if (!current) throw new Error("This process has no services, or none yet.");
  return current as ServiceContainer<Floor>;
}

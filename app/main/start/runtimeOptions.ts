import { setDefaultResultOrder } from "node:dns";

/** Settings of the Node runtime that everything loaded later relies on. */
export function configureRuntimeOptions(): void {
  // Many development machines have an IPv6 address that leads nowhere.
  setDefaultResultOrder("ipv4first");
}

import { setDefaultResultOrder } from "node:dns";

/** Settings of the Node runtime that everything loaded later relies on. */
export function configureRuntimeOptions(): void {
  // Many development machines have an IPv6 address that doesn't work.
  setDefaultResultOrder("ipv4first");
}

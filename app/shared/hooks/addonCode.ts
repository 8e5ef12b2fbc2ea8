import type { AddonRecord } from "../types/AddonRecord.ts";

/** Receives the name of the add-on whose code begins to run, and null when it has returned. */
type Watcher = (addonName: string | null) => void;

const productNames = new Map<string, string>();
let runningAddon: string | null = null;
let watcher: Watcher = () => {};

/** Code that never returns blocks the whole process, so the watcher has to leave a trace somewhere else. */
export function watchAddonCode(watch: Watcher): void {
  watcher = watch;
}

/** Call this before an add-on starts, so that messages can name it. */
export function introduceAddon({ name, productName }: Pick<AddonRecord, "name" | "productName">): void {
  productNames.set(name, productName);
}

/** Returns the name that users know. */
export function getProductName(addonName: string): string {
  return productNames.get(addonName) ?? addonName;
}

export function getRunningAddon(): string | null {
  return runningAddon;
}

/** Runs code of an add-on. Hooks that it registers meanwhile belong to this add-on. */
export function runAddonCode<Result>(addonName: string, code: () => Result): Result {
  const outerAddon = runningAddon;
  runningAddon = addonName;
  watcher(addonName);
  try {
    return code();
  } finally {
    runningAddon = outerAddon;
    watcher(outerAddon);
  }
}

/** For code that runs between two points in time instead of within a function, such as the drawing of components. */
export function reportAddonCode(addonName: string | null): void {
  watcher(addonName);
}

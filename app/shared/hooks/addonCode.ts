/** Receives the name of the add-on whose code begins to run, and null when it has returned. */
type Watcher = (addonName: string | null) => void;

let runningAddon: string | null = null;
let watcher: Watcher = () => {};

/** Code that never returns blocks the whole process, so the watcher has to leave a trace somewhere else. */
export function watchAddonCode(watch: Watcher): void {
  watcher = watch;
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

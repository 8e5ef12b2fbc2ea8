import { defineConfig } from "vitest/config";
import { BaseSequencer, type TestSpecification } from "vitest/node";

/** Begins with the slow tests, so that nobody waits for the last of them while the other cores have nothing to do. */
class SlowFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isQuick = ({ moduleId }: TestSpecification) => Number(!moduleId.includes(".slow."));
    return (await super.sort(files)).toSorted((one, other) => isQuick(one) - isQuick(other));
  }
}

export default defineConfig({
  // Node takes this file too. A second copy of the package would refuse the schemas of the first.
  resolve: { alias: [{ find: /^graphql$/, replacement: "graphql/index.js" }] },
  test: {
    // Long enough for an application that shares a busy machine with others: what hangs still ends, a little later.
    testTimeout: 60_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 20_000 } },
    env: {
      // Tests make many things fail on purpose. Whoever looks for a fault sets a level.
      ORVELWP_LOG_LEVEL: process.env.ORVELWP_LOG_LEVEL ?? "silent",
      // Nothing depends on the desktop of whoever runs them, or shows up there.
      DISPLAY: "",
      WAYLAND_DISPLAY: "",
      DBUS_SESSION_BUS_ADDRESS: "disabled:",
    },
    // Some tests start servers and browsers of their own.
    maxWorkers: 6,
    sequence: { sequencer: SlowFirst },
    projects: [
      {
        extends: true,
        test: {
          name: "together",
          include: ["{app,relay,services,test,scripts}/**/*.test.{ts,tsx}", "!**/*.alone.slow.test.ts"],
        },
      },
      {
        // What holds a click to 100 ms would measure the servers of other tests.
        extends: true,
        test: {
          name: "alone",
          include: ["{app,test}/**/*.alone.slow.test.ts"],
          fileParallelism: false,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});

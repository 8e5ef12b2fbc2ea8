import { expect, test } from "vitest";
import { getLogger, type Logger, setRootLogger } from "./logging.ts";

test("a logger made before the process has set its own reaches it afterwards, with all its tags", () => {
  const logger = getLogger({ class: "Site" }).child({ site: "a" });
  logger.warn("too early");
  const records: unknown[] = [];
  const root = {
    child: (tags: object) => ({ warn: (...record: unknown[]) => records.push([tags, ...record]) }),
  } as unknown as Logger;
  setRootLogger(root);
  logger.log("warn", "in time", { tries: 2 });
  expect(records).toEqual([[{ class: "Site", site: "a" }, "in time", { tries: 2 }]]);
});

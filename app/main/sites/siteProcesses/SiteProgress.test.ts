import { beforeEach, expect, test } from "vitest";
import type { SiteStatus } from "../../../shared/constants/siteStatuses.ts";
import type { Services } from "../../start/Services.ts";
import { SiteProgress } from "./SiteProgress.ts";

let status: SiteStatus;
let label: string | null;
let progress: SiteProgress;
const look = () => [status, label];

beforeEach(() => {
  status = "halted";
  label = null;
  progress = new SiteProgress({
    sendIPCEvent: (channel: string, _id: string, value: unknown) => {
      if (channel === "updateSiteStatus") status = value as SiteStatus;
      else label = (value as { label: string } | null)?.label ?? null;
    },
    siteProcessManager: { getSiteStatus: () => status },
  } as unknown as Services);
});

test("a site shows what is being done, step by step, and then looks as before", async () => {
  const result = await progress.during("shop", "exporting", "Exporting", async () => {
    expect(look()).toEqual(["exporting", "Exporting"]);
    await progress.during("shop", "provisioning", "Starting", async () => {
      expect(look()).toEqual(["provisioning", "Starting"]);
    });
    expect(look()).toEqual(["exporting", "Exporting"]);
    progress.show("shop", "Compressing");
    expect(look()).toEqual(["exporting", "Compressing"]);
    return "archive";
  });
  expect([result, ...look()]).toEqual(["archive", "halted", null]);
});

test("a status that the task has left stays, also when it fails", async () => {
  const task = progress.during("shop", "provisioning", "Swapping", async () => {
    status = "stalled";
    throw new Error("No port.");
  });
  await expect(task).rejects.toThrow("No port.");
  expect(look()).toEqual(["stalled", null]);
});

test("when two things are done at the same time, the one that ends last puts back what was before both", () => {
  const endExport = progress.begin("shop", "exporting", "Exporting");
  const endUpdate = progress.begin("shop", "updating_wp", "Updating");
  endExport();
  expect(look()).toEqual(["updating_wp", "Updating"]);
  endUpdate();
  expect(look()).toEqual(["halted", null]);
});

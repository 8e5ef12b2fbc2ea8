import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { connectBroadcast, sendIPCEvent } from "../../../../shared/ipc/sendIPCEvent.ts";
import { connectSiteRegistry, type Site } from "../../../../shared/models/Site.ts";
import { processContext } from "../../../../shared/processContext.ts";
import type { SiteStatus } from "../../../../shared/constants/siteStatuses.ts";
import type { SiteJSON } from "../../../../shared/types/SiteJSON.ts";
import { Messages } from "../../../../shell/main/Messages.ts";
import type { DesktopShell } from "../../../../shell/shell.ts";
import { ErrorHandlerService } from "../../../platform/app/ErrorHandlerService.ts";
import type { Env } from "../../../platform/env.ts";
import { SiteProgress } from "../../siteProcesses/SiteProgress.ts";
import { createServiceContainer } from "../../../start/createServiceContainer.ts";
import type { Services } from "../../../start/Services.ts";

/** The application's own services on an empty folder. Sites only seem to run, and nobody else hears of them. */
export class SiteFixture {
  readonly folder = mkdtempSync(join(tmpdir(), "orvel-fixture-"));
  readonly services: Services;
  /** Of the error boxes. */
  readonly errors: string[] = [];
  readonly trashed: string[] = [];
  /** All news of sites, in order. */
  readonly news: string[] = [];
  /** By their ids. */
  readonly running = new Set<string>();
  readonly messages = new Messages();
  /** Replace them to see what a failure does. */
  trashItem = (path: string): void => rmSync(path, { recursive: true });
  startSite = (_site: Site): void => {};

  constructor() {
    const { folder, messages, news, running } = this;
    const statuses = new Map<string, SiteStatus>();
    processContext.shellPaths = { appPath: folder, resourcesPath: folder, userDataPath: join(folder, "data") };
    processContext.homePath = join(folder, "home");
    globalThis.quitFlags = { willQuitApp: false };
    connectBroadcast({
      toWindow: (channel, args) => {
        if (channel !== "updateSiteStatus") return;
        const [id, status] = JSON.parse(args) as [string, SiteStatus];
        statuses.set(id, status);
        news.push(`${id} ${status}`);
      },
      toMainProcess: (channel, args) => messages.emitJson(channel, args),
    });
    const desktopShell = {
      messages,
      dialogs: { showErrorBox: (title: string, content: string) => this.errors.push(`${title} ${content}`) },
      desktop: {
        trashItem: async (path: string) => {
          this.trashed.push(path);
          this.trashItem(path);
        },
      },
      Notification: class {
        on() {}
        show() {}
      },
    } as unknown as DesktopShell;
    const container = createServiceContainer({ desktopShell, env: {} as Env });
    const start = async ({ id }: Site) => {
      running.delete(id);
      this.startSite(container.services.siteData.getSite(id)!);
      running.add(id);
    };
    const siteProcessManager = {
      getSiteStatus: ({ id }: Site) => statuses.get(id) ?? (running.has(id) ? "running" : "halted"),
      hasRunningProcess: ({ id }: Site) => running.has(id),
      updateSiteStatus: ({ id }: Site, status: SiteStatus) => sendIPCEvent("updateSiteStatus", id, status),
      start,
      startQuietly: start,
      stop: async ({ id }: Site) => void running.delete(id),
      waitForService: async () => {},
    };
    const router = { restart: async () => {}, remove: () => {} };
    const ignore = () => {};
    const logger = { debug: ignore, info: ignore, warn: ignore, error: ignore, child: () => logger };
    this.services = Object.create(container.services, {
      orvelLogger: { value: logger },
      siteProcessManager: { value: siteProcessManager },
      router: { value: router },
      hostsFile: { value: { maybeUpdate: async () => {} } },
    }) as Services;
    Object.defineProperties(this.services, {
      errorHandler: { value: new ErrorHandlerService(this.services) },
      siteProgress: { value: new SiteProgress(this.services) },
    });
    connectSiteRegistry((id) => this.services.siteData.getSite(id));
  }

  addSite(id: string, record: Partial<SiteJSON> = {}): Site {
    const { siteData } = this.services;
    const path = join(this.folder, "sites", id);
    siteData.addSite(id, { id, name: id, domain: `${id}.local`, path, services: {}, ...record });
    const site = siteData.getSite(id)!;
    mkdirSync(site.paths.webRoot, { recursive: true });
    return site;
  }

  /** Done when nothing is left to do with the site, such as the removal of what a change has replaced. */
  async waitForTurn(siteId: string): Promise<void> {
    await this.services.siteQueue.run(siteId, async () => {});
  }

  /** By path and content. */
  write(files: Record<string, string>): void {
    for (const [path, content] of Object.entries(files)) {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, content);
    }
  }

  close(): void {
    rmSync(this.folder, { recursive: true });
  }
}

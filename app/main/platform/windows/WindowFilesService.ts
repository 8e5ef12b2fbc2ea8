import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { hasCode } from "../../../shared/helpers/hasCode.ts";
import { formatHomePath } from "../../../shared/helpers/formatHomePath.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { PlatformFloor } from "../PlatformFloor.ts";
import type { SiteFolderState } from "../../../shared/types/SiteFolderState.ts";

type Collaborators = Pick<PlatformFloor, "addIpcAsyncListener">;

/** Reads files for windows, which have no access to them. */
export class WindowFilesService {
  readonly #services: Collaborators;

  constructor(services: Collaborators) {
    this.#services = services;
  }

  listen(): void {
    const { addIpcAsyncListener } = this.#services;
    addIpcAsyncListener("windowFiles:inspectSiteFolder", (path) => this.inspectSiteFolder(path));
    addIpcAsyncListener("windowFiles:readCredits", () => this.readCredits());
  }

  async inspectSiteFolder(path: string): Promise<SiteFolderState> {
    const entries = await readdir(formatHomePath(path)).catch((error: unknown): string[] => {
      if (!hasCode(error, "ENOENT")) throw error;
      return [];
    });
    return { isEmpty: entries.length === 0, hasSiteData: entries.includes("app") || entries.includes("conf") };
  }

  /** The acknowledgements of the software that the application uses, as HTML. */
  readCredits(): Promise<string> {
    return readFile(join(processContext.shellPaths!.resourcesPath, "Credits.html"), "utf8");
  }
}

/*
 * Answers requests on the channel "import:analyze" by having a worker look into the archive, which
 * keeps long reading off the main thread. A failure of the worker becomes an answer with a general
 * message, while its details go to the log.
 */
import { fileURLToPath } from "node:url";
import type { ImportAnalysis } from "../../../../shared/types/ImportAnalysis.ts";
import type { Logger } from "../../../../shared/logging.ts";
import type { SitesFloor } from "../../SitesFloor.ts";
import { runWorker } from "../../../platform/workers/runWorker.ts";

/**
 * Resolved from this module's own place, so the worker has to stay beside it.
 */
const workerPath = fileURLToPath(new URL("analyzeArchiveWorker.ts", import.meta.url));

/** Tells windows what kind of archive a file is. */
export class ImportAnalyzerService {
  readonly #services: Pick<SitesFloor, "addIpcAsyncListener">;
  readonly #logger: Logger;

  constructor(services: Pick<SitesFloor, "addIpcAsyncListener" | "orvelLogger">) {
    this.#services = services;
    this.#logger = services.orvelLogger.child({ thread: "main", class: "ImportAnalyzerService" });
  }

  listen(): void {
    this.#services.addIpcAsyncListener("import:analyze", (request) => this.analyze(request));
  }

  async analyze({ archive }: { archive: string }): Promise<ImportAnalysis> {
    // Outside the try block, so a missing path rejects the call and gives no analysis with an
    // error.
    if (!archive) throw new Error("There is no archive to analyze.");
    this.#logger.info("Analyzing archive.", { archive });
    try {
      const analysis = await runWorker<ImportAnalysis>(workerPath, { archive });
      // An archive that was refused also comes here, since the worker returns that as a normal
      // result.
      this.#logger.info("Archive analyzed.", { analysis });
      return analysis;
    } catch (error) {
      this.#logger.error("Error analyzing archive.", { error });
      return {
        error: { message: "There was an error analyzing the archive. Check the Orvel log for more details." },
      };
    }
  }
}

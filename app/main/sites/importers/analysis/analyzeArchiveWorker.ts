import type { ImportAnalysis } from "../../../../shared/types/ImportAnalysis.ts";
import { startWorker } from "../../../platform/workers/startWorker.ts";
import { analyzeArchive } from "./analyzeArchive.ts";

// To list a large `tar.gz`, all of it has to be unpacked.
startWorker<{ archive: string }>("analyzeArchiveWorker", ({ archive }): Promise<ImportAnalysis> =>
  analyzeArchive(archive),
);

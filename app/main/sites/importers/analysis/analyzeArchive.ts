/*
 * Takes an archive through three stages: its kind by name, its list of entries, and then the
 * checks, of which the first with an answer decides. Problems found on the way are thrown as
 * errors and turned into an answer at the end.
 */
import { basename } from "node:path";
import type { ImportAnalysis } from "../../../../shared/types/ImportAnalysis.ts";
import { orvelLogger } from "../../../../node/orvelLogger.ts";
import { findArchiveKind } from "../archives/archiveKind.ts";
import { checks, getArchiveEntries, validateArchive } from "./importAnalyzerChecks.ts";
import { ImportAnalyzerError } from "../importErrors.ts";

const logger = orvelLogger.child({ thread: "worker", class: "analyzeArchive" });

/** Finds out what kind of archive a file is, without unpacking it. Never fails: the answer tells what is wrong. */
export async function analyzeArchive(path: string): Promise<ImportAnalysis> {
  const mime = findArchiveKind(path);
  if (!mime) {
    return refuse("Couldn't determine MIME type of archive. Please verify the archive is a Zip or tar.gz file.");
  }
  if (mime === "other") return refuse("Orvel can only import Zip or tar.gz archives.");
  try {
    const meta = { entries: await getArchiveEntries(path), archive: { mime, path } };
    // Throws for an archive without entries, content folder or dump, so the checks below needn't
    // explain what is lacking.
    validateArchive(meta);
    for (const check of checks) {
      const analysis = await check(meta);
      if (analysis) return analysis;
    }
    // Reached, for example, when "wp-content/uploads/wp-content" is the sole path in a content
    // folder: it passes validation, but the generic check ignores it.
    return refuse(
      "Sorry! We couldn't figure out what to do with the import file provided. Please extract it manually.",
    );
  } catch (error) {
    logger.error("Error analyzing archive.", { error, archive: basename(path) });
    // These messages are written for the user. Any other error stays in the log.
    if (error instanceof ImportAnalyzerError) return refuse(error.message);
    return refuse("There was an error analyzing the archive. Check the Orvel log for more details.");
  }
}

const refuse = (message: string): ImportAnalysis => ({ error: { message } });

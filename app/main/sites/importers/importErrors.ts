export interface ImportErrorDetails {
  originalError: unknown;
  archivePath?: string;
}

/** Why an archive can't be imported, in words for people. */
export class ImportAnalyzerError extends Error {
  override readonly name = "ImportAnalyzerError";
}

export abstract class ImportError extends Error {
  readonly details: ImportErrorDetails;

  constructor(message: string, details: ImportErrorDetails) {
    super(message, { cause: details.originalError });
    this.details = details;
  }
}

export class ImportExtractionError extends ImportError {
  override readonly name = "ImportExtractionError";
}

export class ImportProvisionError extends ImportError {
  override readonly name = "ImportProvisionError";
}

/** The files are in place, but WordPress does not work with them. */
export class ImportInstallSiteError extends ImportError {
  override readonly name = "ImportInstallSiteError";
}

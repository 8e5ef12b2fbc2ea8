import { endpoints } from "../../../shared/constants/endpoints.ts";
import { getOrvelChannel, isOrvelBeta } from "../../../shared/helpers/buildChannel.ts";
import { filterErrorMessage } from "../../../shared/helpers/filterErrorMessage.ts";
import type { IpcEvents } from "../../../shared/ipc/messages.ts";
import { getLogger } from "../../../shared/logging.ts";
import { processContext } from "../../../shared/processContext.ts";
import type { MessageBus } from "../../../shell/shell.ts";
import { UserData } from "../app/UserData.ts";
import { detectAntivirus } from "./detectAntivirus.ts";
import { type ErrorReport, errorReportingClient } from "./errorReportingClient.ts";

const logger = getLogger({ thread: "main", class: "ErrorReporting" });

/** Reports are sent if the user has agreed. Beta builds always send them. */
export function isErrorReportingEnabled(): boolean {
  return (
    isOrvelBeta() || UserData.get<{ enabled: boolean | null }>("error-reporting", { enabled: null }).enabled === true
  );
}

function scrub(report: ErrorReport): ErrorReport {
  return {
    ...report,
    message: filterErrorMessage(report.message),
    exceptions: report.exceptions.map(({ type, value, frames }) => ({
      type,
      value: filterErrorMessage(value),
      frames: frames.map((frame) => ({ ...frame, module: filterErrorMessage(frame.module) })),
    })),
  };
}

/** Turns error reporting on or off, according to the user's current choice. */
export function initErrorReporting(): void {
  if (!isErrorReportingEnabled()) {
    logger.debug("Error-reporting disabled.");
    errorReportingClient.close();
    return;
  }
  const version = processContext.orvelVersion ?? "";
  const release = version.includes("+") ? version : `${version}+dev`;
  const environment = getOrvelChannel();
  logger.debug("Error-reporting enabled", { release, environment });
  errorReportingClient.start({
    endpoint: endpoints.errorReports,
    release,
    environment,
    maxValueLength: 1000,
    // Logging causes this error when the program that reads our output has exited.
    ignoredErrors: ["write EPIPE"],
    beforeSend: scrub,
  });
}

/** Adds to all further reports what is known about the user and this machine. */
export async function updateErrorReportingUser(): Promise<void> {
  if (!isErrorReportingEnabled()) return;
  const { machineInfo, userInfo } = processContext;
  const antivirus = await detectAntivirus();
  const user = {
    id: machineInfo?.id,
    email: userInfo?.email,
    tarnwellEmail: userInfo?.tarnwellEmail,
    velEmail: userInfo?.velEmail,
    antivirusSoftware: antivirus.length > 0 && JSON.stringify(antivirus),
  };
  const known = Object.entries(user).filter((member): member is [string, string] => Boolean(member[1]));
  if (known.length > 0) errorReportingClient.setUser(Object.fromEntries(known));
}

/** Starts error reporting in the main process. Windows send their errors here. */
export function startErrorReporting(messages: Pick<MessageBus, "on">): void {
  const updateUser = () => {
    updateErrorReportingUser().catch((error: unknown) => logger.warn("The reported user is not known.", { error }));
  };
  messages.on("reinitSentry", initErrorReporting);
  messages.on("updateSentryUser", updateUser);
  messages.on("errorReporting:capture", (_event, ...[eventId, error]: IpcEvents["errorReporting:capture"]) => {
    errorReportingClient.captureException(Object.assign(new Error(error.message), error), eventId);
  });
  initErrorReporting();
  updateUser();
}

import { isWindows32Bit } from "../../../shared/helpers/getVuzererorServicePlatform.ts";
import { execFilePromise } from "../../../node/commands/execPromise.ts";
import type { SitesFloor } from "../SitesFloor.ts";

const message = "Missing Microsoft Visual C++ 2015-2022 Redistributable.";

class MissingRedistError extends Error {
  override readonly name = "MissingRedistError";
}

/** The programs of services need libraries that not every Windows has. Tells people, who may try all the same. */
export async function checkForWinRedists(errorHandler: Pick<SitesFloor["errorHandler"], "tell">): Promise<void> {
  if (process.platform !== "win32") return;
  const architectures = isWindows32Bit() ? ["x86"] : ["x86", "amd64"];
  const queries = architectures.map((name) => {
    const key = `Microsoft.VS.VC_RuntimeAdditionalVSU_${name},v14`;
    return execFilePromise("reg", ["query", `HKEY_CLASSES_ROOT\\Installer\\Dependencies\\${key}`]);
  });
  const results = await Promise.allSettled(queries);
  if (results.every(({ status }) => status === "fulfilled")) return;
  errorHandler.tell({
    title: "Uh-oh! Orvel detected a missing dependency.",
    error: new MissingRedistError(message),
    text: `${message}\n\nIf site provisioning fails, please re-run Orvel's installer and try again.`,
  });
}

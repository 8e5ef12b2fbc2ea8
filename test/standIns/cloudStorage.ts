import { listCallbacks } from "./callbacks.ts";

/** The addresses that the application has registered with both providers. */
export const cloudStorageCallbacks = listCallbacks(["127.0.0.1", "[::1]"], [49152, 51234, 53891, 56789, 59412]);

/** Makes rclone take a local folder for the storage of a provider, whatever its configuration says. */
export function storeLocally(remote: "DROPBOX" | "GOOGLEDRIVE", folder: string): Record<string, string> {
  return { [`RCLONE_CONFIG_${remote}_TYPE`]: "alias", [`RCLONE_CONFIG_${remote}_REMOTE`]: folder };
}

import type { PlatformFloor } from "../PlatformFloor.ts";

/** Writes an encrypted record. Throws if there is no way to encrypt it, so that nobody believes it was stored. */
export function writeSecrets(userData: Pick<PlatformFloor["userData"], "set">, name: string, data: unknown): void {
  if (!userData.set({ name, data, encrypted: true })) {
    throw new Error("The system's secret store is not available, so nothing was stored.");
  }
}

import type { Services } from "../serviceContainer/Services.ts";

export class AddonInstallerService {
  constructor(_services: Pick<Services, "appState" | "userData">) {}

  listen(): void {}

  setEnabledAddons(_enabledAddons: Record<string, true>): void {}
}

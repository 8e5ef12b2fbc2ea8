import { readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import { getSettingsFolder } from "../../shared/helpers/getSettingsFolder.ts";

const folders = {
  downloads: { name: "Downloads", setting: "XDG_DOWNLOAD_DIR" },
  desktop: { name: "Desktop", setting: "XDG_DESKTOP_DIR" },
};

export function getUserFolder(name: "home" | "temp" | "downloads" | "desktop"): string {
  if (name === "home") return homedir();
  if (name === "temp") return tmpdir();
  const { name: usualName, setting } = folders[name];
  return (process.platform === "linux" && readSetting(setting)) || join(homedir(), usualName);
}

/** Linux desktops translate the names of these folders and save their paths in a settings file. */
function readSetting(setting: string): string | null {
  try {
    const settings = readFileSync(join(getSettingsFolder(), "user-dirs.dirs"), "utf8");
    const value = new RegExp(`^${setting}="(.*)"$`, "m").exec(settings)?.[1];
    return value?.replace(/^\$HOME/, homedir()) ?? null;
  } catch {
    return null;
  }
}

import { execFileSync } from "node:child_process";
import { orvelLogger } from "./orvelLogger.ts";

const logger = orvelLogger.child({ thread: "main", class: "ArchitectureHelper" });

interface ArchitectureCheck {
  isBuiltForIntel: boolean;
  isRunningOnAppleSilicon: boolean;
  isIntelOnAppleSilicon: boolean;
}

/** Detects whether another build of the application would run faster on this Mac. */
export class ArchitectureHelper {
  static detectAppleSiliconHardware(): boolean {
    try {
      return execFileSync("sysctl", ["-n", "hw.optional.arm64"], { encoding: "utf8", timeout: 5000 }).trim() === "1";
    } catch (error) {
      logger.warn("Unable to detect Apple Silicon hardware using sysctl:", { error });
      return false;
    }
  }

  static async handleArchitectureCheck(): Promise<ArchitectureCheck> {
    if (process.platform !== "darwin") {
      return { isBuiltForIntel: false, isRunningOnAppleSilicon: false, isIntelOnAppleSilicon: false };
    }
    logger.info("Checking if Intel build is running on Apple Silicon...");
    const isBuiltForIntel = process.arch === "x64";
    const isRunningOnAppleSilicon = this.detectAppleSiliconHardware();
    const details = {
      "App Architecture": process.arch,
      "Built for Intel": isBuiltForIntel,
      "Running on Apple Silicon": isRunningOnAppleSilicon,
    };
    const lines = Object.entries(details).map(([label, value]) => `${label.padEnd(25)}: ${value}`);
    logger.info(["Architecture compatibility details:", ...lines].join("\n"));
    return {
      isBuiltForIntel,
      isRunningOnAppleSilicon,
      isIntelOnAppleSilicon: isBuiltForIntel && isRunningOnAppleSilicon,
    };
  }
}

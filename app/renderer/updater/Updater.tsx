import { useEffect, useState } from "react";
import type { ReleaseRecord } from "../../main/features/updater/findRelease.ts";
import type { Progress } from "../../shared/helpers/withProgress.ts";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { onIPCEvent } from "../_helpers/onIPCEvent.ts";
import { SmallWindow } from "../_page/SmallWindow.tsx";
import { DownloadView } from "./DownloadView.tsx";
import { OfferView } from "./OfferView.tsx";
import { RelaunchView } from "./RelaunchView.tsx";

/** How far the update is. */
type Step = "offer" | "starting" | Progress | "processing" | "ready-to-relaunch";

export function Updater({ latestRelease }: { latestRelease: ReleaseRecord | null }) {
  const [step, setStep] = useState<Step>("offer");
  const isReady = step === "ready-to-relaunch";

  useEffect(() => {
    const install = () => {
      setStep("starting");
      sendIPCEvent("start-update");
    };
    // The main window may open later, and must not cover this one.
    sendIPCEvent("set-updater-window-always-on-top", true);
    const stops = [
      onIPCEvent("update-progress", (next) => setStep(next === "failed" ? "offer" : next)),
      onIPCEvent("updater-config", ({ forceUpgrade }) => forceUpgrade && install()),
    ];
    return () => stops.forEach((stop) => stop());
  }, []);

  useEffect(() => {
    if (isReady) sendIPCEvent("move-updater-window-to-top");
  }, [isReady]);

  const height = isReady ? 280 : step !== "offer" ? 250 : latestRelease ? 620 : 140;
  useEffect(() => {
    sendIPCEvent("updater-window-resize", { height: height + (process.platform === "win32" ? 50 : 0) });
  }, [height]);

  if (isReady) return <RelaunchView />;
  if (step !== "offer") {
    return <DownloadView progress={typeof step === "object" ? step : null} isProcessing={step === "processing"} />;
  }
  if (!latestRelease) {
    return (
      <SmallWindow
        title="Update available!"
        heading="Uh-oh. Orvel could not fetch the most recent update info."
        centered
      />
    );
  }
  return (
    <OfferView
      release={latestRelease}
      onInstall={() => {
        sendIPCEvent("start-update");
        sendIPCEvent("set-updater-window-always-on-top", false);
        setStep("starting");
      }}
    />
  );
}

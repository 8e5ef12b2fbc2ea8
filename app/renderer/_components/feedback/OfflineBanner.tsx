import { WifiOff } from "lucide-react";
import { Banner } from "./Banner.tsx";

/** Goes at the top of pages that need the internet. */
export function OfflineBanner({ offline }: { offline: boolean }) {
  return (
    offline && (
      <Banner variant="warning" icon={WifiOff}>
        <strong>You’re offline.</strong> Connect to the internet to use this page.
      </Banner>
    )
  );
}

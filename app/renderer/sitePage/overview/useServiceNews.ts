import { useEffect } from "react";
import { onIPCEvent } from "../../_helpers/onIPCEvent.ts";

/** Calls back when the site may run on another service, or on one that has only just been installed for it. */
export function useServiceNews(siteId: string, onNews: () => void): void {
  useEffect(() => {
    const onStart = (started: unknown) => {
      if ((started as { id?: string } | null)?.id === siteId) onNews();
    };
    const endings = [onIPCEvent("siteServiceSwapped", onNews), onIPCEvent("siteStarted", onStart)];
    return () => {
      for (const end of endings) end();
    };
  }, [siteId, onNews]);
}

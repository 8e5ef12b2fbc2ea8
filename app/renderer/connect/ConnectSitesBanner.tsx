import { Banner } from "../_components/feedback/Banner.tsx";
import type { ConnectUserStore } from "../_stores/connect/ConnectUsersStore.ts";

/** American English would put a comma before the "and". */
const list = new Intl.ListFormat("en-GB");

interface ConnectSitesBannerProps {
  failures: readonly ConnectUserStore[];
  retryFn: () => void;
  dismissFn: () => void;
}

/** Names the platforms whose sites could not be listed. */
export function ConnectSitesBanner({ failures, retryFn, dismissFn }: ConnectSitesBannerProps) {
  const names = failures.map((connection) => connection.getHostAdapter().name);
  return (
    <Banner variant="error" buttonText="Retry" buttonOnClick={retryFn} onDismiss={dismissFn}>
      <strong>Connect Error!</strong> We had trouble loading sites from {list.format(names)}.
    </Banner>
  );
}

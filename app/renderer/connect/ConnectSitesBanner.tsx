import { Banner } from "../_components/feedback/Banner.tsx";
import type { ConnectUserStore } from "../_stores/connect/ConnectUsersStore.ts";

interface ConnectSitesBannerProps {
  failures: ReadonlySet<ConnectUserStore>;
  retryFn: () => void;
  dismissFn: () => void;
}

/** Names the platforms whose sites could not be listed. */
export function ConnectSitesBanner({ failures, retryFn, dismissFn }: ConnectSitesBannerProps) {
  const names = Array.from(failures, (connection) => connection.getHostAdapter().name);
  return (
    <Banner variant="error" buttonText="Retry" buttonOnClick={retryFn} onDismiss={dismissFn}>
      <strong>Connect Error!</strong> We had trouble loading sites from {joinNames(names)}.
    </Banner>
  );
}

function joinNames(names: string[]): string {
  const last = names.slice(-2).join(" and ");
  return [...names.slice(0, -2), last].join(", ");
}

import { observer } from "mobx-react-lite";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import type { SiteStore } from "../../_stores/SiteStore.ts";
import { ConnectDrawerContainer } from "./ConnectDrawerContainer.tsx";
import { ConnectDrawerContent } from "./ConnectDrawerContent.tsx";
import { useHostAccounts } from "./useHostAccounts.ts";

interface ConnectDrawerProps {
  site: SiteStore;
  direction: ConnectDirection;
  isOpen: boolean;
  onClose: () => void;
}

/** The drawer for pushes and pulls of a site. It keeps what was chosen while it is closed, but not for another site. */
export const ConnectDrawer = observer(function ConnectDrawer({ site, direction, isOpen, onClose }: ConnectDrawerProps) {
  const hostAccounts = useHostAccounts(isOpen);
  return (
    <ConnectDrawerContainer showDrawer={isOpen} direction={direction} onClose={onClose}>
      <ConnectDrawerContent
        key={site.id}
        $site={site}
        direction={direction}
        isShowing={isOpen}
        onClose={onClose}
        hostAccounts={hostAccounts}
      />
    </ConnectDrawerContainer>
  );
});

import type { ReplyChannels } from "../../../../../main/platform/messages/addIpcAsyncListener.ts";
import type { ComponentProps } from "react";
import type { DezorOzizViewer as Viewer } from "../DezorOzizViewer.tsx";
import type { RootStore } from "../../../../_stores/RootStore.ts";

type ViewerProps = ComponentProps<typeof Viewer>;

declare global {
  interface Window {
    viewer: {
      /** What the main process answers, by channel. Others get no answer. */
      answers: Record<string, unknown>;
      show: (props?: Partial<ViewerProps>) => void;
      store: RootStore["$dezorOzizViewer"];
    };
  }
}

const listeners = new Map<string, (event: object, answer: unknown) => void>();
const answers: Record<string, unknown> = {};

// The viewer with its real stores, and a main process that only has made-up answers.
Object.assign(window, {
  desktopShell: {
    context: {
      sites: { bakery: { id: "bakery", name: "Northwind Bakery", path: "~/bakery", services: {} } },
      newSiteDefaults: {},
    },
    remoteAsync: () => ({ get: async () => undefined }),
    on: (channel: string, listener: () => void) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
    send: (channel: string, { successReplyChannel }: ReplyChannels) => {
      if (channel in answers) setTimeout(() => listeners.get(successReplyChannel)?.({}, answers[channel]));
    },
  },
});

const [{ createRoot }, { Router }, { orvelHistory }, { $root }, { DezorOzizViewer }] = await Promise.all([
  import("react-dom/client"),
  import("react-router-dom"),
  import("../../../../_helpers/orvelHistory.ts"),
  import("../../../../_stores/RootStore.ts"),
  import("../DezorOzizViewer.tsx"),
]);

const root = createRoot(document.getElementById("root")!);
const remoteSite = {
  id: "remote",
  remoteSiteName: "Northwind Bakery",
  remoteSite: { id: "northwindbakery", name: "northwindbakery", wordpress: { version: "6.4" } },
} as unknown as ViewerProps["remoteSite"];

window.viewer = {
  answers,
  store: $root.$dezorOzizViewer,
  show: (props) => {
    root.render(
      <Router history={orvelHistory}>
        <DezorOzizViewer
          isShowing
          $site={$root.$sites.getSiteStoreBySiteId("bakery")!}
          connectDirection="push"
          hostId="vel"
          hostName="Veltrane"
          remoteSite={remoteSite}
          environment="production"
          {...props}
        />
      </Router>,
    );
  },
};

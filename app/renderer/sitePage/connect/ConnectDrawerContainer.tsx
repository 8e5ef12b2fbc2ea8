import { useRef, type ReactNode } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { useEscapeToClose } from "../../_hooks/useEscapeToClose.ts";
import { useFocusTrap } from "../../_hooks/useFocusTrap.ts";
import styles from "./ConnectDrawer.module.css";

interface ConnectDrawerContainerProps {
  showDrawer: boolean;
  direction: ConnectDirection;
  onClose: () => void;
  children: ReactNode;
}

/** As long as the drawer needs to slide in. */
const ARRIVAL_MS = 350;

/** The frame of the drawer for pushes and pulls, with the veil over the rest of the window. */
export function ConnectDrawerContainer({ showDrawer, direction, onClose, children }: ConnectDrawerContainerProps) {
  const dialog = useRef<HTMLDivElement>(null);
  useEscapeToClose(onClose, showDrawer);
  useFocusTrap({
    ref: dialog,
    isActive: showDrawer,
    transitionTime: ARRIVAL_MS,
    returnFocusTo: direction === "push" ? "#SiteConnectPush_Action" : "#SiteConnectPull_Action",
  });
  return (
    <div
      ref={dialog}
      id="ConnectDrawerContainer"
      className={styles.veil}
      role="dialog"
      aria-modal="true"
      aria-label="Orvel Connect Drawer"
      inert={!showDrawer}
    >
      {children}
    </div>
  );
}

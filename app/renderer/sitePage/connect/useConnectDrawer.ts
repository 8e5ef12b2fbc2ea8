import { useState } from "react";
import type { ConnectDirection } from "../../../shared/constants/connect.ts";
import { orvelHistory } from "../../_helpers/orvelHistory.ts";

const drawerPath = /^(.*)\/(push|pull)-connectdrawer$/;

export const getDrawerPath = (tabPath: string, direction: ConnectDirection) =>
  `${tabPath.replace(/\/+$/, "")}/${direction}-connectdrawer`;

/** The drawer is open while the path of the site's page ends with its name. Below it, the tab of `tabPath` stays. */
export function useConnectDrawer(pathname: string) {
  const [, tabPath = pathname, shown] = drawerPath.exec(pathname) ?? [];
  // While the drawer slides out, it shows what it has shown before.
  const [direction, setDirection] = useState<ConnectDirection>("push");
  if (shown && shown !== direction) setDirection(shown as ConnectDirection);

  const closeDrawer = () => {
    // Whoever had to wait may call this when the user is somewhere else.
    if (orvelHistory.location.pathname === pathname) orvelHistory.push(tabPath);
  };
  return { tabPath, direction, isDrawerOpen: shown !== undefined, closeDrawer };
}

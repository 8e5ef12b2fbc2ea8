import { useEffect } from "react";
import { Redirect, Route, Switch } from "react-router-dom";
import { getAddonRoutes } from "../_addons/getAddonRoutes.tsx";
import type { RouteChildrenProps } from "./routeChildrenProps.ts";

/** The pages that add-ons add, besides the main page and the preferences. */
export function AddonRoutes({ routeChildrenProps }: { routeChildrenProps: RouteChildrenProps }) {
  return (
    <Switch>
      {getAddonRoutes("routesRoot", { routeChildrenProps })}
      <Route render={({ location }) => <InvalidRoute path={location.pathname} />} />
    </Switch>
  );
}

/** Shows an error about an unknown route and returns to the sites. */
function InvalidRoute({ path }: { path: string }) {
  useEffect(() => window.desktopShell.showErrorBox("Invalid Route", `Route does not exist: ${path}`), [path]);
  return <Redirect to="/main" />;
}

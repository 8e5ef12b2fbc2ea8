import type { ComponentType } from "react";
import { Route, type RouteComponentProps, type RouteProps } from "react-router-dom";
import { getLogger } from "../../shared/logging.ts";
import { ErrorBoundaryDialog } from "./ErrorBoundaryDialog.tsx";

interface RoutePlusProps<Parameters extends RouteParameters<Parameters>, Own extends object> extends Omit<
  RouteProps,
  "component" | "children"
> {
  component?: ComponentType<RouteComponentProps<Parameters> & Own>;
  /** Additional props for the component, besides those of its route. */
  componentProps?: Own;
}

/** The parameters in the path. */
type RouteParameters<Parameters> = { [Name in keyof Parameters]?: string };

/** A route with an error boundary around its component, so that a screen that fails doesn't take down the window. */
export function RoutePlus<Parameters extends RouteParameters<Parameters>, Own extends object>(
  props: RoutePlusProps<Parameters, Own>,
) {
  const { component: Screen, componentProps, ...route } = props;
  if (route.render) return <Route {...route} />;
  if (!Screen) {
    getLogger({ class: "RoutePlus" }).warn("Component is falsey.");
    return null;
  }
  return (
    <Route
      {...route}
      render={(routeProps) => (
        <ErrorBoundaryDialog place={routeProps.location.pathname}>
          <Screen {...(routeProps as RouteComponentProps<Parameters>)} {...(componentProps as Own)} />
        </ErrorBoundaryDialog>
      )}
    />
  );
}

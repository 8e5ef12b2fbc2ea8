import { Children, cloneElement, isValidElement, type ReactElement, type ReactNode } from "react";
import { Route, type RouteComponentProps, type RouteProps } from "react-router-dom";
import { HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { AddonBoundary } from "./AddonBoundary.tsx";

/** Returns the routes that add-ons add to a `Switch`, which only finds routes that are its direct children. */
export function getAddonRoutes(hook: string, ...args: unknown[]): ReactNode[] {
  const found = HooksRenderer.findContent(hook, ...args).map(({ addon, content }) =>
    Children.toArray(content).map((route) => (isRoute(route) ? protect(route, addon) : route)),
  );
  return Children.toArray(found);
}

function isRoute(node: ReactNode): node is ReactElement<RouteProps> {
  return isValidElement(node) && node.type === Route;
}

function protect(route: ReactElement<RouteProps>, addon: string | null): ReactElement {
  const { component: Screen, render, children, path } = route.props;
  const draw = (props: RouteComponentProps) => {
    if (children) return typeof children === "function" ? children(props) : children;
    return Screen ? <Screen {...props} /> : render?.(props);
  };
  return cloneElement(route, {
    children: undefined,
    component: undefined,
    render: (props) => (
      <AddonBoundary addon={addon} place={String(path)}>
        {draw(props)}
      </AddonBoundary>
    ),
  });
}

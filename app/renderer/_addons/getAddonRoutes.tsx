import {
  Children,
  cloneElement,
  Fragment,
  isValidElement,
  type PropsWithChildren,
  type ReactElement,
  type ReactNode,
} from "react";
import { Route, type RouteComponentProps, type RouteProps } from "react-router-dom";
import { type ContentHooks, HooksRenderer } from "../../shared/hooks/HooksRenderer.ts";
import { AddonBoundary } from "./AddonBoundary.tsx";

/** Returns the routes that add-ons add to a `Switch`, which only finds routes that are its direct children. */
export function getAddonRoutes<Name extends keyof ContentHooks>(hook: Name, ...args: ContentHooks[Name]): ReactNode[] {
  const found = HooksRenderer.findContent(hook, ...args).flatMap(({ addon, content }) =>
    listNodes(content).map((node) => (isRoute(node) ? protect(node, addon) : node)),
  );
  // Other components always match, and hide whatever follows.
  return Children.toArray(found.toSorted((one, other) => Number(isRoute(other)) - Number(isRoute(one))));
}

function listNodes(content: ReactNode): ReactNode[] {
  return Children.toArray(content).flatMap((node) =>
    isValidElement<PropsWithChildren>(node) && node.type === Fragment ? listNodes(node.props.children) : [node],
  );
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

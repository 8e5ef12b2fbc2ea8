import React from "react";
import ReactDOM from "react-dom";
import * as ReactDOMClient from "react-dom/client";
import * as ReactRouterDOM from "react-router-dom";
import * as jsxRuntime from "react/jsx-runtime";
import * as orvel from "../../api/index.ts";
import type { windowModules } from "../../shared/constants/addons.ts";
import { nodeModules } from "../_addons/nodeModules.ts";
import { whenFirstScreenIsShown } from "./firstScreen.ts";

const modules: Partial<Record<(typeof windowModules)[number], unknown>> = {
  "@gettarnwell/orvel": orvel,
  react: React,
  "react/jsx-runtime": jsxRuntime,
  // Our own build of React lacks this function, which authors' compilers use while they develop.
  "react/jsx-dev-runtime": { Fragment: React.Fragment, jsxDEV: jsxRuntime.jsx },
  "react-dom": ReactDOM,
  "react-dom/client": ReactDOMClient,
  "react-router-dom": ReactRouterDOM,
};

/** Adds `@gettarnwell/orvel/renderer`, which contains the GraphQL client. */
export async function loadRendererApi(): Promise<void> {
  modules["@gettarnwell/orvel/renderer"] = await import("../../api/renderer.ts");
}
whenFirstScreenIsShown.then(loadRendererApi).catch(reportError);

/** The `require` function for add-ons. It returns the modules that they share with the window. */
export function requireModule(name: string): unknown {
  if (Object.hasOwn(modules, name)) return modules[name as keyof typeof modules];
  const nodeName = name.replace(/^node:/, "");
  if (Object.hasOwn(nodeModules, nodeName)) return nodeModules[nodeName];
  // Packages check the code when they try to load modules that are optional.
  throw Object.assign(new Error(`Cannot find module '${name}'.`), { code: "MODULE_NOT_FOUND" });
}

// Components of add-ons are rendered among our own, so both must use the same React.
Object.assign(window, { React, ReactDOM, ReactRouterDOM, require: requireModule });

import React from "react";
import ReactDOM from "react-dom";
import * as ReactRouterDOM from "react-router-dom";
import * as orvel from "../../api/index.ts";
import * as orvelRenderer from "../../api/renderer.ts";

const modules = new Map<string, unknown>([
  ["@gettarnwell/orvel", orvel],
  ["@gettarnwell/orvel/renderer", orvelRenderer],
  ["react", React],
  ["react-dom", ReactDOM],
  ["react-router-dom", ReactRouterDOM],
]);

/** The `require` function for add-ons. It returns the modules that they share with the window. */
function requireModule(name: string): unknown {
  if (!modules.has(name)) throw new Error(`Cannot find module '${name}'.`);
  return modules.get(name);
}

// Components of add-ons are rendered among our own, so both must use the same React.
Object.assign(window, { React, ReactDOM, ReactRouterDOM, require: requireModule });

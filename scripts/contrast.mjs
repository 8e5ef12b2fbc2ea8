// Checks the contrast of texts and marks against their backgrounds, in both themes.
// Run: node scripts/contrast.mjs. It ends with an error if a pair is too weak.
import { readFileSync } from "node:fs";

const css = readFileSync(new URL("../app/renderer/_styles/tokens.css", import.meta.url), "utf8");
const block = (selector) => css.slice(css.indexOf(`\n${selector} {`)).split("\n}")[0];
const tokens = (text) =>
  Object.fromEntries([...text.matchAll(/--color-([\w-]+):\s*([^;]+);/g)].map((m) => [m[1], m[2]]));
const light = tokens(block(".theme--light"));
const themes = { light, dark: { ...light, ...tokens(block(".theme--dark")) } };

const parse = (value) =>
  value[0] === "#"
    ? [1, 3, 5].map((i) => parseInt(value.slice(i, i + 2), 16)).concat(1)
    : value.match(/[\d.]+/g).map(Number);
const over = ([r, g, b, a], ground) => [r, g, b].map((v, i) => v * a + ground[i] * (1 - a));
const luminance = (rgb) => {
  const [r, g, b] = rgb.map((v) => v / 255).map((v) => (v <= 0.04045 ? v / 12.92 : ((v + 0.055) / 1.055) ** 2.4));
  return 0.2126 * r + 0.7152 * g + 0.0722 * b;
};

const surfaces = ["panel", "page", "raised", "field"];
const pairs = [
  // lowest allowed ratio, foreground, backgrounds (an inner list is a tint laid over a surface)
  [
    4.5,
    "text",
    [
      ...surfaces,
      "accent-soft",
      "running-soft",
      "danger-soft",
      "warning-soft",
      "halted-soft",
      ["press", "page"],
      ["press", "raised"],
    ],
  ],
  [
    4.5,
    "text-muted",
    [...surfaces, "accent-soft", "running-soft", "halted-soft", ["hover", "panel"], ["hover", "page"]],
  ],
  [4.5, "accent-text", [...surfaces, "accent-soft", ["press", "page"], ["press", "raised"]]],
  [4.5, "danger-text", [...surfaces, "danger-soft", ["press", "page"], ["press", "panel"]]],
  [4.5, "warning-text", [...surfaces, "warning-soft"]],
  [4.5, "on-accent", ["accent", "accent-hover", "accent-press"]],
  [4.5, "on-danger", ["danger", "danger-hover", "danger-press"]],
  [4.5, "frame-text", ["frame", ["frame-current", "frame"]]],
  [4.5, "frame-text-strong", ["frame", "frame-accent", ["frame-current", "frame"]]],
  [4.5, "on-avatar", ["avatar-1", "avatar-2", "avatar-3"]],
  [3, "focus", ["panel", "page", "raised"]],
  [3, "frame-focus", ["frame"]],
  [3, "track", ["page"]],
  [3, "accent", ["page"]],
  [3, "running-mark", ["panel", "page", "frame"]],
  [3, "halted-mark", ["panel", "halted-soft"]],
  [3, "danger-mark", ["panel", "page", "danger-soft"]],
];

let weak = 0;
for (const [name, theme] of Object.entries(themes)) {
  const lowest = {};
  for (const [least, ink, grounds] of pairs) {
    for (const ground of grounds) {
      const [tint, surface] = Array.isArray(ground) ? ground : [ground, "page"];
      const base = over(parse(theme[tint]), parse(theme[surface]));
      const [a, b] = [luminance(over(parse(theme[ink]), base)), luminance(base)].sort((x, y) => y - x);
      const ratio = (a + 0.05) / (b + 0.05);
      const pair = `${ink} on ${[ground].flat().join(" over ")}`;
      if (!(lowest[least]?.ratio < ratio)) lowest[least] = { ratio, pair };
      if (ratio < least) {
        weak += 1;
        console.log(`${name}: ${pair} is ${ratio.toFixed(2)}, needs ${least}`);
      }
    }
  }
  console.log(
    `${name}: weakest text ${lowest[4.5].ratio.toFixed(2)} (${lowest[4.5].pair}), weakest mark ${lowest[3].ratio.toFixed(2)} (${lowest[3].pair})`,
  );
}
process.exitCode = weak ? 1 : 0;

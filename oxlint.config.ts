import { defineConfig, type OxlintOverride } from "oxlint";

const noCommandLines = {
  name: "node:child_process",
  importNames: ["exec", "execSync"],
  message: "Run programs from an argument list.",
};

interface Limit {
  regex: string;
  message: string;
  /** Otherwise types are free. */
  withTypes?: boolean;
}

/** Files that load nothing from places that fit a limit. */
const border = (files: string[], ...limits: Limit[]): OxlintOverride => ({
  files,
  rules: {
    // It takes the place of the whole rule, so each border repeats what holds for all.
    "no-restricted-imports": [
      "error",
      {
        paths: [noCommandLines],
        patterns: limits.map(({ withTypes, ...limit }) => ({ ...limit, allowTypeImports: !withTypes })),
      },
    ],
  },
});

const up = String.raw`^(\.\./)+`;

/** A floor of the main process. Its services also pick from no list of a higher floor. */
const floor = (name: string, higherRooms: string, higherLists: string, message: string): OxlintOverride =>
  border(
    [`app/main/${name}/**`],
    { regex: `${up}(${higherRooms})/`, message },
    { regex: `/(${higherLists})\\.ts$`, message: "Services pick from their own floor.", withTypes: true },
  );

const noMainProcess = { regex: "/main/|^node:", message: "Windows take only types from the main process." };

/** One border for each depth of folders, since a path tells only from there which room it leads to. */
const rooms = (folder: string, create: (files: string, toRooms: string) => OxlintOverride): OxlintOverride[] =>
  [1, 2, 3, 4].map((depth) => create(`${folder}/${"*/".repeat(depth)}*.{ts,tsx}`, `^${"\\.\\./".repeat(depth)}`));

export default defineConfig({
  plugins: ["eslint", "typescript", "unicorn", "oxc", "react", "import", "vitest"],
  categories: { correctness: "error" },
  ignorePatterns: ["build", "extraResources"],
  rules: {
    "no-console": "error",
    "typescript/no-explicit-any": "error",
    "typescript/no-floating-promises": "error",
    "typescript/no-misused-promises": ["error", { checksVoidReturn: { attributes: false } }],
    "typescript/await-thenable": "error",
    "typescript/consistent-type-imports": "error",
    "import/no-cycle": "error",
    "import/no-default-export": "error",
    "unicorn/prefer-node-protocol": "error",
    "vitest/require-mock-type-parameters": "off",
    "react/rules-of-hooks": "error",
    "react/exhaustive-deps": "error",
  },
  overrides: [
    border(["**"]),
    border(["app/shared/**"], {
      regex: "/(main|renderer|shell|api|cli|node)/",
      message: "Shared code loads everywhere and stands alone.",
    }),
    border(["app/node/**"], {
      regex: "/(main|renderer|shell|api|cli)/",
      message: "Every process of ours loads this: it knows no services.",
    }),
    border(["app/shell/**"], {
      regex: "/main/(platform|accounts|sites|features|start)/",
      message: "The desktop layer knows no application.",
    }),
    border(["app/cli/**"], {
      regex: "/(main|renderer|shell|api|node)/",
      message: "The command line starts fast: it loads shared code only.",
    }),
    floor(
      "platform",
      "accounts|sites|features|start",
      "SitesFloor|AccountsFloor|start/Services",
      "The platform would serve without sites.",
    ),
    floor(
      "sites",
      "accounts|features|start",
      "AccountsFloor|start/Services",
      "A site knows nothing of what people do with it, nor of their accounts.",
    ),
    floor("accounts", "sites|features|start", "SitesFloor|start/Services", "Accounts know no site of this computer."),
    ...rooms("app/main/features", (files, toRooms) =>
      border(
        [files],
        { regex: `${toRooms}[^.]|${up}start/`, message: "Features don't load each other: what two need stands below." },
        { regex: "start/Services\\.ts$", message: "Services pick from their own floor.", withTypes: true },
      ),
    ),
    ...rooms("app/renderer", (files, toRooms) =>
      border([files], noMainProcess, {
        regex: `${toRooms}([a-z]|_browserWindows)`,
        message: "Rooms of windows load only shared ones, whose names begin with _.",
      }),
    ),
    // The frame puts the screens together, and galleries and tests show what they like.
    border(
      [
        ...["_browserWindows", "app", "mainPage", "gallery"].map((room) => `app/renderer/${room}/**`),
        "app/renderer/**/*.{gallery,test}.{ts,tsx}",
        "app/renderer/**/testing/**",
      ],
      noMainProcess,
    ),
    // Tests put together what they like.
    border(["app/main/**/*.test.ts", "app/main/**/testing/**"]),
    {
      files: ["scripts/**", "bench/**", "relay/run.ts", "*.config.ts", "test/**"],
      rules: {
        "no-console": "off",
        "import/no-default-export": "off",
        "typescript/restrict-template-expressions": "off",
      },
    },
  ],
});

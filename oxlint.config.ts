import { defineConfig, type OxlintOverride } from "oxlint";

const noCommandLines = {
  name: "node:child_process",
  importNames: ["exec", "execSync"],
  message: "Run programs from an argument list.",
};

/** Files that load no values from places that fit `regex`. Types are free. */
const border = (files: string[], regex?: string, message?: string): OxlintOverride => ({
  files,
  rules: {
    // It takes the place of the whole rule, so each border repeats what holds for all.
    "no-restricted-imports": [
      "error",
      { paths: [noCommandLines], patterns: regex ? [{ regex, message, allowTypeImports: true }] : [] },
    ],
  },
});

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
    border(["app/shared/**"], "/(main|renderer|shell|api|cli|node)/", "Shared code loads everywhere and stands alone."),
    border(
      ["app/node/**"],
      "/(main|renderer|shell|api|cli)/",
      "Every process of ours loads this: it knows no services.",
    ),
    border(["app/shell/**"], "/main/(platform|sites|features|start)/", "The desktop layer knows no application."),
    border(["app/renderer/**"], "/main/|^node:", "Windows take only types from the main process."),
    border(
      ["app/cli/**"],
      "/(main|renderer|shell|api|node)/",
      "The command line starts fast: it loads shared code only.",
    ),
    border(["app/main/platform/**"], "^(\\.\\./)+(sites|features|start)/", "The platform would serve without sites."),
    border(["app/main/sites/**"], "^(\\.\\./)+(features|start)/", "A site knows nothing of what people do with it."),
    border(
      ["app/main/features/*/*.ts"],
      "^(\\.\\./[^.]|(\\.\\./)+start/)",
      "Features don't load each other: what two need stands in sites.",
    ),
    // Tests put together what they like.
    border(["app/main/**/*.test.ts", "app/main/**/testing/**"]),
    {
      files: ["scripts/**", "bench/**", "*.config.ts", "test/**"],
      rules: {
        "no-console": "off",
        "import/no-default-export": "off",
        "typescript/restrict-template-expressions": "off",
      },
    },
  ],
});

import { multiSiteTypeNames } from "../shared/cli/multiSiteTypes.ts";
import { runWpCli } from "./runWpCli.ts";
import {
  createSite,
  listSites,
  showSiteInfo,
  startAllSites,
  startSite,
  stopAllSites,
  stopSite,
} from "./siteCommands.ts";

export interface Option {
  type: "boolean" | "string";
  short?: string;
  description: string;
  choices?: string[];
}

/** The parsed command line. */
export interface CommandLine {
  /** Empty when it was left out. */
  site: string;
  options: {
    json?: boolean;
    full?: boolean;
    all?: boolean;
    progress?: boolean;
    php?: string;
    "web-server"?: string;
    database?: string;
    "wp-username"?: string;
    "wp-password"?: string;
    "wp-email"?: string;
    language?: string;
    multisite?: string;
  };
  /** Everything after the command as it stands. */
  words: string[];
}

export interface Command {
  description: string;
  site?: { isRequired: boolean; description: string };
  options?: Record<string, Option>;
  /** Whether unknown options are allowed, since they are for another program. */
  isOpen?: boolean;
  /** What is wrong with the command line, if anything. */
  check?: (commandLine: CommandLine) => string | undefined;
  /** Gives the exit status. */
  run?: (commandLine: CommandLine) => Promise<number>;
}

export const globalOptions: Record<string, Option> = {
  progress: {
    type: "boolean",
    description: "Show an activity indicator while a long-running command works (use --no-progress to disable)",
  },
  version: { type: "boolean", short: "v", description: "Show the version number" },
  help: { type: "boolean", short: "h", description: "Show this help" },
};

const json: Option = { type: "boolean", description: "Output site data as JSON" };
const full: Option = {
  type: "boolean",
  description: "Output expanded site details (services, paths, admin URL)",
};

function checkSiteOrAll({ site, options }: CommandLine): string | undefined {
  if (options.all && site) return "Arguments all and site are mutually exclusive";
  return options.all || site ? undefined : "Provide a site name or ID, or use --all.";
}

const descriptions: Record<string, Command> = {
  list: {
    description: "List all Orvel sites",
    options: { json, full },
    run: ({ options }) => listSites(options),
  },
  new: {
    description: "Create and start a new WordPress site",
    site: { isRequired: true, description: "Site name" },
    options: {
      php: { type: "string", description: "PHP version, e.g. 8.2.29" },
      "web-server": { type: "string", description: "Web server, e.g. nginx-1.26.1" },
      database: { type: "string", description: "Database, e.g. mysql-8.4.0" },
      "wp-username": { type: "string", description: "WordPress admin username" },
      "wp-password": {
        type: "string",
        description: "WordPress admin password, random if left out. Others on this computer can see it while npx runs",
      },
      "wp-email": { type: "string", description: "WordPress admin email" },
      language: { type: "string", description: "WordPress language, e.g. en_US" },
      multisite: { type: "string", description: "Multisite mode (defaults to no)", choices: multiSiteTypeNames },
      json,
    },
    run: ({ site, options }) => {
      const { php, database, language, multisite } = options;
      const flags = {
        php,
        webServer: options["web-server"],
        database,
        wpUsername: options["wp-username"],
        wpPassword: options["wp-password"],
        wpEmail: options["wp-email"],
        language,
        multisite,
      };
      return createSite(site, flags, options);
    },
  },
  start: {
    description: "Start one or all Orvel sites",
    site: { isRequired: false, description: "Site name or ID" },
    options: { all: { type: "boolean", description: "Start all sites that are not running" } },
    check: checkSiteOrAll,
    run: ({ site, options }) => (options.all ? startAllSites(options) : startSite(site, options)),
  },
  stop: {
    description: "Stop one or all Orvel sites",
    site: { isRequired: false, description: "Site name or ID" },
    options: { all: { type: "boolean", description: "Stop all sites that are running" } },
    check: checkSiteOrAll,
    run: ({ site, options }) => (options.all ? stopAllSites(options) : stopSite(site, options)),
  },
  info: {
    description: "Display information about a site",
    site: { isRequired: true, description: "Site name" },
    options: { json, full },
    run: ({ site, options }) => showSiteInfo(site, options),
  },
  cli: {
    description: "Run a WP-CLI command against a named site",
    site: { isRequired: true, description: "Site name or ID" },
    isOpen: true,
    run: ({ site, words }) => runWpCli(site, words),
  },
  version: { description: "Display Orvel version" },
  help: { description: "Display this help message" },
};

/** All commands, in the order of the help. */
export const commands = new Map(Object.entries(descriptions));

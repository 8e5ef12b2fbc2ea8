import { endpoints } from "../shared/constants/endpoints.ts";
import { type Command, commands, globalOptions, type Option } from "./commands.ts";

type Row = [name: string, description: string];

/** The help of one command, or of the whole program. */
export function formatHelp(name?: string): string {
  const command = commands.get(name ?? "");
  const sections: [title: string, rows: Row[]][] = command
    ? [
        ["Arguments", command.site ? [[formatSite(command), command.site.description]] : []],
        ["Options", toRows({ ...command.options, ...globalOptions })],
      ]
    : [
        ["Commands", [...commands].map(([each, value]) => [formatUsage(each, value), value.description])],
        ["Options", toRows(globalOptions)],
      ];
  const width = Math.max(...sections.flatMap(([, rows]) => rows.map(([label]) => label.length)));
  const usage = command ? formatUsage(name!, command) : "<command>";
  return [
    `Usage: orvelwp ${usage} ${command?.isOpen ? "-- <wp-cli-command>" : "[options]"}`,
    ...(command ? [command.description] : []),
    ...sections
      .filter(([, rows]) => rows.length > 0)
      .map(([title, rows]) =>
        [`${title}:`, ...rows.map(([label, text]) => `  ${label.padEnd(width)}  ${text}`)].join("\n"),
      ),
    `For more information, visit: ${endpoints.website}/help-docs/`,
  ].join("\n\n");
}

function formatUsage(name: string, command: Command): string {
  return [name, formatSite(command)].filter(Boolean).join(" ");
}

function formatSite({ site }: Command): string {
  if (!site) return "";
  return site.isRequired ? "<site>" : "[site]";
}

function toRows(options: Record<string, Option>): Row[] {
  return Object.entries(options).map(([name, { short, type, choices, description }]) => [
    `${short ? `-${short}, ` : ""}--${name}${type === "string" ? " <value>" : ""}`,
    choices ? `${description}: ${choices.join(", ")}` : description,
  ]);
}

/*
 * Turns the words of a command line into a command's site, options and raw words, or throws a
 * `UsageError`. The command is found first, because its own options and its openness decide how
 * `parseWords` reads the rest. The site and the command's own check come last, after the options
 * are known to be valid.
 */
import { parseArgs } from "node:util";
import { type CommandLine, commands, globalOptions, type Option } from "./commands.ts";

/** The command line is wrong, so the help is shown. */
export class UsageError extends Error {
  override readonly name = "UsageError";
}

interface ParsedCommandLine extends CommandLine {
  options: CommandLine["options"] & { help?: boolean; version?: boolean };
}

/** The first word that isn't an option. */
export function findCommandName(args: string[]): string | undefined {
  return args.find((word) => !word.startsWith("-"));
}

export function parseCommandLine(args: string[]): ParsedCommandLine {
  const name = findCommandName(args);
  const command = name === undefined ? undefined : commands.get(name);
  if (name !== undefined && !command) throw new UsageError(`Unknown command: ${name}`);

  // Without a command, all words count as standing before it, so `words` is empty and global
  // options are still parsed.
  const position = name === undefined ? args.length : args.indexOf(name);
  const words = args.slice(position + 1);
  const separator = words.indexOf("--");
  // For an open command, what follows "--" belongs to another program and isn't parsed here. It
  // stays in `words`, where `runWpCli` looks for it.
  const ownWords = command?.isOpen && separator >= 0 ? words.slice(0, separator) : words;
  const { options, positionals } = parseWords([...args.slice(0, position), ...ownWords], command);
  const commandLine = { site: positionals[0] ?? "", options, words };
  // This must come before the checks below, so that help can be shown without a command or a
  // required site.
  if (options.help || options.version) return commandLine;

  if (!command) throw new UsageError('You need to specify a command. Run "orvelwp --help" for usage.');
  if (command.site?.isRequired && positionals.length === 0) throw new UsageError("Missing argument: site");
  // If the command takes a site, that is positional 0 and the first stray word is positional 1.
  const strayWord = positionals[command.site ? 1 : 0];
  if (strayWord !== undefined && !command.isOpen) throw new UsageError(`Unknown argument: ${strayWord}`);
  const problem = command.check?.(commandLine);
  if (problem) throw new UsageError(problem);
  return commandLine;
}

function parseWords(args: string[], command: { options?: Record<string, Option>; isOpen?: boolean } = {}) {
  const options = { ...globalOptions, ...command.options };
  try {
    const { values, positionals } = parseArgs({
      args,
      options,
      allowPositionals: true,
      allowNegative: true,
      strict: !command.isOpen,
    });
    for (const [name, value] of Object.entries(values)) {
      const choices = options[name]?.choices;
      // `parseArgs` doesn't check choices. The error thrown here is caught below and leaves as a
      // `UsageError`, like those of `parseArgs` itself.
      if (choices && !choices.includes(value as string)) {
        throw new Error(`Option '--${name}' must be one of: ${choices.join(", ")}`);
      }
    }
    return { options: values as ParsedCommandLine["options"], positionals };
  } catch (error) {
    // Node adds advice that doesn't fit our commands.
    throw new UsageError((error as Error).message.replace(/ To specify a positional.*/s, ""), { cause: error });
  }
}

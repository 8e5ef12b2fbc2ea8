<?php
namespace OrvelWpCli;

/** The options that every command accepts. They can also come before the command. */
const GLOBAL_OPTIONS = '[--path=<path>] [--require=<file>] [--skip-plugins] [--skip-themes] [--url=<url>]';

/** Returns the words, and the options by name. An option without a value is true. */
function read_command_line(array $line): array
{
    $words = [];
    $options = ['require' => []];
    foreach ($line as $text) {
        if (!preg_match('/^--([^=]+)(?:=(.*))?$/s', $text, $parts)) {
            $words[] = $text;
        } elseif ($parts[1] === 'require') {
            $options['require'][] = $parts[2] ?? '';
        } else {
            $options[$parts[1]] = $parts[2] ?? true;
        }
    }
    return [$words, $options];
}

/** Finds the command that the words start with. Returns its synopsis, its definition and the remaining words. */
function find_command(array $words): array
{
    foreach (COMMANDS as $synopsis => $command) {
        $name = preg_replace('/ [\[<-].*/', '', $synopsis);
        $length = count(explode(' ', $name));
        if (implode(' ', array_slice($words, 0, $length)) === $name) {
            return [$synopsis, $command, array_slice($words, $length)];
        }
    }
    $problem = $words ? sprintf("'%s' is not available", implode(' ', $words)) : 'No command given';
    fail(implode("\n  wp ", ["$problem. The small WP-CLI that comes with Orvel knows:", ...array_keys(COMMANDS)]) .
        "\nFor all other commands, put a complete wp-cli.phar in the place of " . __FILE__);
}

/** Fails if the command doesn't know an option, or if something is missing. */
function check_command_line(string $synopsis, array $arguments, array $options): void
{
    preg_match_all('/(\[?)--([\w-]+)(=?)/', $synopsis . GLOBAL_OPTIONS, $known, PREG_SET_ORDER);
    $errors = [];
    foreach (array_diff(array_keys($options), array_column($known, 2)) as $name) {
        $errors[] = "unknown --$name parameter";
    }
    foreach ($known as [, $bracket, $name, $sign]) {
        $value = $options[$name] ?? null;
        if ($bracket === '' && $value === null) {
            $errors[] = "missing --$name parameter";
        } elseif ($sign === '=' && $value === true) {
            $errors[] = "--$name parameter needs a value";
        } elseif ($sign === '' && is_string($value)) {
            $errors[] = "--$name parameter takes no value";
        }
    }
    if ($errors) {
        fail("Parameter errors:\n " . implode("\n ", $errors));
    }

    $least = preg_match_all('/ <[\w-]+>/', $synopsis);
    $most = strpos($synopsis, '...') === false ? preg_match_all('/(?<!=)<[\w-]+>/', $synopsis) : PHP_INT_MAX;
    if (count($arguments) < $least) {
        fail("usage: wp $synopsis");
    }
    if (count($arguments) > $most) {
        fail('Too many positional arguments: ' . implode(' ', array_slice($arguments, $most)));
    }
}

<?php
namespace OrvelWpCli;

const LIST_OPTIONS = ' [--field=<field>] [--fields=<fields>] [--format=<format>]';
const INSTALL_OPTIONS = ' --url=<url> --title=<title> --admin_user=<name> --admin_email=<email>' .
    ' [--admin_password=<password>]';

/** The commands by synopsis: how much of WordPress they need, and the function that runs them. */
const COMMANDS = [
    'config get [<name>] [--global=<name>]' => [NOTHING, 'print_configured'],
    'config set <name> <value>' => [NOTHING, 'set_constant'],
    'core check-update' . LIST_OPTIONS => [EVERYTHING, 'print_updates'],
    'core config --dbname=<name> --dbuser=<user> [--dbpass=<password>] [--skip-check]'
        => [NOTHING, 'create_configuration'],
    'core install' . INSTALL_OPTIONS => [INSTALLER, 'install_site'],
    'core is-installed [--network]' => [BASICS, 'check_installed'],
    'core multisite-install' . INSTALL_OPTIONS . ' [--subdomains]' => [INSTALLER, 'install_network_of_sites'],
    'core update [--version=<version>]' => [EVERYTHING, 'update_core_files'],
    'core update-db' => [EVERYTHING, 'update_tables'],
    'core version' => [NOTHING, 'print_version'],
    'eval <code>' => [EVERYTHING, 'run_code'],
    'eval-file <file> [<argument>...]' => [EVERYTHING, 'run_file'],
    'language core install <language>' => [EVERYTHING, 'install_language'],
    'option get <name>' => [EVERYTHING, 'print_option'],
    'plugin list' . LIST_OPTIONS => [EVERYTHING, 'list_plugins'],
    'rewrite flush [--hard]' => [EVERYTHING, 'flush_rewrites'],
    'search-replace <old> <new> [<table>...] [--all-tables-with-prefix] [--include-columns=<columns>] [--regex]'
        => [BASICS, 'search_and_replace'],
    'site list' . LIST_OPTIONS => [EVERYTHING, 'list_sites'],
    'site switch-language <language>' => [EVERYTHING, 'switch_language'],
    'theme list' . LIST_OPTIONS => [EVERYTHING, 'list_themes'],
    'user get <user> [--fields=<fields>] [--format=<format>]' => [EVERYTHING, 'print_user'],
    'user list [--role=<role>]' . LIST_OPTIONS => [EVERYTHING, 'list_users'],
];

/** Returns the file that starts WordPress, if the command needs it, and the function that then runs the command. */
function prepare(array $line): array
{
    [$words, $options] = read_command_line($line);
    if (!$words && isset($options['version'])) {
        echo "The small WP-CLI that comes with Orvel\n";
        exit(0);
    }
    [$synopsis, [$need, $function], $arguments] = find_command($words);
    check_command_line($synopsis, $arguments, $options);
    $folder = find_wordpress($options);
    foreach ($options['require'] as $file) {
        is_file($file) ? require_once $file : fail("Required file '$file' doesn't exist.");
    }
    $run = fn() => ("OrvelWpCli\\$function")($folder, $arguments, $options);
    if ($need === NOTHING) {
        return [null, $run];
    }
    prepare_wordpress($folder, $need, $options);
    return ["$folder/wp-load.php", function () use ($need, $run) {
        if ($need === EVERYTHING) {
            require_once ABSPATH . 'wp-admin/includes/admin.php';
        } elseif ($need === INSTALLER) {
            require_once ABSPATH . 'wp-admin/includes/upgrade.php';
        }
        may_end(true);
        $run();
    }];
}

// Scripts read the output, and newer versions of PHP have much against an older WordPress.
error_reporting(error_reporting() & ~(E_DEPRECATED | E_USER_DEPRECATED));
if (ini_get('display_errors')) {
    ini_set('display_errors', 'stderr');
}
[$orvelWordPress, $orvelCommand] = prepare(array_slice($argv, 1));
// WordPress must be loaded here, because what it defines has to be global.
if ($orvelWordPress) {
    require $orvelWordPress;
}
$orvelCommand();

<?php
namespace OrvelWpCli;

// How much of WordPress a command needs.
const NOTHING = 0;
/** Only the database, without plugins and themes. */
const BASICS = 1;
const EVERYTHING = 2;
/** Like `EVERYTHING`, but the tables needn't exist. */
const INSTALLER = 3;

/** Returns the folder from `--path`, or else the nearest one with WordPress in it, starting from the current folder. */
function find_wordpress(array $options): string
{
    $start = rtrim($options['path'] ?? getcwd(), '/\\');
    $folder = $start;
    while (!is_file("$folder/wp-includes/version.php")) {
        $parent = dirname($folder);
        if (isset($options['path']) || $parent === $folder) {
            fail("This does not seem to be a WordPress installation.\nThe used path is: $start/\n" .
                'Pass --path=`path/to/wordpress`.');
        }
        $folder = $parent;
    }
    return $folder;
}

/** WordPress also reads the configuration from the folder above. */
function find_configuration(string $folder): string
{
    $above = dirname($folder);
    if (is_file("$folder/wp-config.php")) {
        return "$folder/wp-config.php";
    }
    if (is_file("$above/wp-config.php") && !is_file("$above/wp-settings.php")) {
        return "$above/wp-config.php";
    }
    fail("'wp-config.php' not found.\nEither create one manually or use `wp core config`.");
}

/** Makes WordPress treat this program like a visitor of the site, and do no more than the command needs. */
function prepare_wordpress(string $folder, int $need, array $options): void
{
    find_configuration($folder);
    set_visited_address($options['url'] ?? 'localhost');
    $_SERVER['SCRIPT_FILENAME'] = "$folder/index.php";
    $_SERVER['SCRIPT_NAME'] = $_SERVER['PHP_SELF'] = '/index.php';

    if ($need === BASICS) {
        define('SHORTINIT', true);
    }
    if ($need === INSTALLER) {
        define('WP_INSTALLING', true);
        define('WP_SITEURL', rtrim($options['url'], '/'));
    }

    // WordPress calls this filter right after the configuration, which names the main site of a network.
    $reporting = error_reporting();
    add_early_filter('enable_wp_debug_mode_checks', function () use ($options, $reporting) {
        error_reporting($reporting);
        if (defined('DOMAIN_CURRENT_SITE') && !isset($options['url'])) {
            set_visited_address(DOMAIN_CURRENT_SITE . PATH_CURRENT_SITE);
        }
        // This hides notices, which would appear in the middle of the output.
        return false;
    });
    add_early_filter('enable_maintenance_mode', fn() => false);
    add_early_filter('wp_fatal_error_handler_enabled', fn() => false);
    add_early_filter('filesystem_method', fn() => 'direct');
    add_early_filter('wp_die_handler', fn() => function ($message) {
        fail(describe($message));
    });
    add_early_filter('wp_redirect', function ($address) {
        if (!did_action('plugins_loaded')) {
            fail("The site you have requested is not installed.\nRun `wp core install` to create database tables.");
        }
        return $address;
    });
    // This sends a request to the site itself, which would hang while the site's new domain doesn't work yet.
    add_early_filter('plugins_loaded', fn() => remove_action('init', 'wp_cron'));

    if (isset($options['skip-plugins'])) {
        $leave_out = fn($plugins) => did_action('plugins_loaded') ? $plugins : [];
        add_early_filter('option_active_plugins', $leave_out);
        add_early_filter('site_option_active_sitewide_plugins', $leave_out);
    }
    if (isset($options['skip-themes'])) {
        // WordPress loads no theme while it is installing.
        add_early_filter('setup_theme', fn() => wp_installing(true), PHP_INT_MAX);
        add_early_filter('after_setup_theme', fn() => wp_installing($need === INSTALLER), PHP_INT_MIN);
    }

    // A configuration or a plugin can end the program. That must not look like a success.
    register_shutdown_function(function () {
        if (!may_end()) {
            fail('WordPress ended while it was loading.');
        }
    });
}

function may_end(bool $now = false): bool
{
    static $mayEnd = false;
    return $mayEnd = $mayEnd || $now;
}

/** When WordPress starts, it takes over the filters in this variable. */
function add_early_filter(string $name, callable $filter, int $priority = 10): void
{
    $GLOBALS['wp_filter'][$name][$priority][] = ['function' => $filter, 'accepted_args' => 1];
}

function set_visited_address(string $address): void
{
    $parts = parse_url(preg_match('#^https?://#', $address) ? $address : "http://$address");
    if (!isset($parts['host'])) {
        fail("Invalid address: $address");
    }
    $_SERVER['HTTP_HOST'] = $parts['host'] . (isset($parts['port']) ? ":{$parts['port']}" : '');
    $_SERVER['SERVER_NAME'] = $parts['host'];
    $_SERVER['REQUEST_URI'] = $parts['path'] ?? '/';
    $_SERVER['QUERY_STRING'] = $parts['query'] ?? '';
    $_SERVER['REQUEST_METHOD'] = 'GET';
    $_SERVER['SERVER_PROTOCOL'] = 'HTTP/1.1';
    $_SERVER['REMOTE_ADDR'] = '127.0.0.1';
    $_SERVER['HTTP_USER_AGENT'] = '';
    if ($parts['scheme'] === 'https') {
        $_SERVER['HTTPS'] = 'on';
    }
}

/** Converts an error to plain text, because WordPress writes its errors as HTML. */
function describe($error): string
{
    $text = $error instanceof \WP_Error ? $error->get_error_message() : (string) $error;
    return trim(html_entity_decode(strip_tags($text), ENT_QUOTES));
}

<?php
namespace OrvelWpCli;

function create_configuration(string $folder, array $arguments, array $options): void
{
    $file = "$folder/wp-config.php";
    if (file_exists($file)) {
        fail("The 'wp-config.php' file already exists.");
    }
    $settings = [
        'DB_NAME' => $options['dbname'],
        'DB_USER' => $options['dbuser'],
        'DB_PASSWORD' => $options['dbpass'] ?? '',
        'DB_HOST' => 'localhost',
        'DB_CHARSET' => 'utf8',
        'DB_COLLATE' => '',
    ];
    if (!isset($options['skip-check'])) {
        mysqli_report(MYSQLI_REPORT_OFF);
        if (!@mysqli_connect($settings['DB_HOST'], $settings['DB_USER'], $settings['DB_PASSWORD'], $settings['DB_NAME'])) {
            fail('Database connection error (' . mysqli_connect_errno() . ') ' . mysqli_connect_error());
        }
    }
    $keys = [];
    foreach (['AUTH', 'SECURE_AUTH', 'LOGGED_IN', 'NONCE'] as $name) {
        $keys["{$name}_KEY"] = base64_encode(random_bytes(48));
        $keys["{$name}_SALT"] = base64_encode(random_bytes(48));
    }
    $database = write_definitions($settings);
    $secrets = write_definitions($keys);
    write_file($file, <<<PHP
<?php
/**
 * The base configuration of WordPress.
 *
 * @link https://wordpress.org/documentation/article/editing-wp-config-php/
 */

// The database.
$database
// Keys and salts, which make the cookies of this site its own. To change them signs everyone out.
$secrets
\$table_prefix = 'wp_';

/* Add any custom values between this line and the "stop editing" line. */



/* That's all, stop editing! Happy publishing. */

/** Absolute path to the WordPress directory. */
if ( ! defined( 'ABSPATH' ) ) {
	define( 'ABSPATH', __DIR__ . '/' );
}

/** Sets up WordPress vars and included files. */
require_once ABSPATH . 'wp-settings.php';

PHP
    );
    succeed("Generated 'wp-config.php' file.");
}

function print_configured(string $folder, array $arguments, array $options): void
{
    $values = read_configuration(find_configuration($folder));
    $name = $arguments[0] ?? $options['global'] ?? fail('usage: wp config get <name>');
    $value = isset($options['global'])
        ? $values['variables'][$name] ?? null
        : $values['constants'][$name] ?? $values['variables'][$name] ?? null;
    if ($value === null) {
        fail("The constant or variable '$name' is not defined in the 'wp-config.php' file.");
    }
    echo is_scalar($value) ? $value : var_export($value, true), "\n";
}

function set_constant(string $folder, array $arguments): void
{
    [$name, $value] = $arguments;
    $file = find_configuration($folder);
    if (!preg_match('/^\w+$/', $name) || isset(read_configuration($file)['variables'][$name])) {
        fail("Only constants can be set with the small WP-CLI that comes with Orvel, and '$name' is none.");
    }
    $code = file_get_contents($file);
    $text = "'(?:[^'\\\\]|\\\\.)*'|\"(?:[^\"\\\\]|\\\\.)*\"";
    $definition = "/\\bdefine\\s*\\(\\s*(['\"])$name\\1\\s*,\\s*((?:$text|[^;'\"])*?)\\s*\\)\\s*;/s";
    if (preg_match($definition, blank_comments($code), $found, PREG_OFFSET_CAPTURE)) {
        [$old, $place] = $found[2];
        write_file($file, substr_replace($code, write_text($value), $place, strlen($old)));
        succeed("Updated the constant '$name' in the 'wp-config.php' file with the value '$value'.");
    } else {
        write_file($file, add_to_configuration($code, write_definitions([$name => $value])));
        succeed("Added the constant '$name' to the 'wp-config.php' file with the value '$value'.");
    }
}

/** Returns what a configuration defines, without starting WordPress. */
function read_configuration(string $file): array
{
    $code = preg_replace('/^.*\b(?:require|include)(?:_once)?\b.*wp-settings\.php.*$/m', '', file_get_contents($file));
    $places = ['__FILE__' => write_text($file), '__DIR__' => write_text(dirname($file))];
    $known = get_defined_constants();
    $variables = (static function () {
        ob_start();
        eval('?>' . func_get_arg(0));
        ob_end_clean();
        return get_defined_vars();
    })(strtr($code, $places));
    return ['constants' => array_diff_key(get_defined_constants(), $known), 'variables' => $variables];
}

/** Inserts lines before the place where the configuration starts WordPress. */
function add_to_configuration(string $code, string $lines): string
{
    foreach (["/^.*That's all, stop editing/m", '/^.*\bwp-settings\.php/m'] as $end) {
        if (preg_match($end, $code, $found, PREG_OFFSET_CAPTURE)) {
            return substr_replace($code, "$lines\n", $found[0][1], 0);
        }
    }
    fail('Unable to locate placement anchor.');
}

/** Replaces comments with spaces, so that positions in the result are the same as in the code. */
function blank_comments(string $code): string
{
    $blanked = '';
    foreach (token_get_all($code) as $token) {
        [$kind, $text] = is_array($token) ? $token : [null, $token];
        $blanked .= $kind === T_COMMENT || $kind === T_DOC_COMMENT ? preg_replace('/[^\n]/', ' ', $text) : $text;
    }
    return $blanked;
}

function write_definitions(array $values): string
{
    $lines = '';
    foreach ($values as $name => $value) {
        $lines .= "define( '$name', " . (is_string($value) ? write_text($value) : json_encode($value)) . " );\n";
    }
    return $lines;
}

function write_text(string $text): string
{
    return "'" . addcslashes($text, "'\\") . "'";
}

/** The file keeps its old content until the new content is complete. */
function write_file(string $file, string $content): void
{
    $file = realpath($file) ?: $file;
    $unfinished = $file . '.' . getmypid() . '.tmp';
    $mode = is_file($file) ? fileperms($file) & 0777 : 0666 & ~umask();
    if (
        @file_put_contents($unfinished, $content) !== strlen($content) ||
        !chmod($unfinished, $mode) ||
        !rename($unfinished, $file)
    ) {
        @unlink($unfinished);
        fail("Could not write '$file'.");
    }
}

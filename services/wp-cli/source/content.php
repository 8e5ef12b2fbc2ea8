<?php
namespace OrvelWpCli;

function print_option(string $folder, array $arguments): void
{
    $value = get_option($arguments[0], null);
    if ($value === null) {
        fail("Could not get '$arguments[0]' option. Does it exist?");
    }
    echo is_scalar($value) ? $value : var_export($value, true), "\n";
}

function list_plugins(string $folder, array $arguments, array $options): void
{
    $plugins = [];
    foreach (get_plugins() as $file => $plugin) {
        $isActive = is_plugin_active($file) ? 'active' : 'inactive';
        $plugins[] = describe_plugin($file, $plugin, is_plugin_active_for_network($file) ? 'active-network' : $isActive);
    }
    foreach (get_mu_plugins() as $file => $plugin) {
        $plugins[] = describe_plugin($file, $plugin, 'must-use');
    }
    foreach (get_dropins() as $file => $plugin) {
        $plugins[] = ['name' => $file] + describe_plugin($file, $plugin, 'dropin');
    }
    print_items($plugins, $options, ['name', 'status', 'version']);
}

function describe_plugin(string $file, array $plugin, string $status): array
{
    return [
        'name' => dirname($file) === '.' ? basename($file, '.php') : dirname($file),
        'title' => $plugin['Name'],
        'version' => $plugin['Version'],
        'status' => $status,
        'file' => $file,
    ];
}

function list_themes(string $folder, array $arguments, array $options): void
{
    $themes = [];
    foreach (wp_get_themes() as $name => $theme) {
        $isParent = $name === get_template() ? 'parent' : 'inactive';
        $themes[] = [
            'name' => $name,
            'title' => $theme->get('Name'),
            'version' => $theme->get('Version'),
            'status' => $name === get_stylesheet() ? 'active' : $isParent,
        ];
    }
    print_items($themes, $options, ['name', 'status', 'version']);
}

function list_users(string $folder, array $arguments, array $options): void
{
    $users = array_map('OrvelWpCli\describe_user', get_users(['role' => $options['role'] ?? '']));
    print_items($users, $options, ['ID', 'user_login', 'display_name', 'user_email', 'user_registered', 'roles']);
}

function print_user(string $folder, array $arguments, array $options): void
{
    [$name] = $arguments;
    $user = ctype_digit($name) ? get_user_by('id', $name) : false;
    $user = $user ?: get_user_by('login', $name) ?: get_user_by('email', $name);
    if (!$user) {
        fail("Invalid user ID, email or login: '$name'");
    }
    $fields = ['ID', 'user_login', 'display_name', 'user_email', 'user_registered', 'roles'];
    print_item(describe_user($user), $options, $fields);
}

function describe_user(\WP_User $user): array
{
    return ['ID' => $user->ID, 'roles' => implode(',', $user->roles)] + (array) $user->data;
}

function list_sites(string $folder, array $arguments, array $options): void
{
    if (!is_multisite()) {
        fail('This is not a multisite installation.');
    }
    $sites = [];
    foreach (get_sites(['number' => 0]) as $site) {
        $address = trailingslashit(get_home_url($site->id));
        $sites[] = ['blog_id' => $site->id, 'url' => $address] + $site->to_array();
    }
    print_items($sites, $options, ['blog_id', 'url', 'last_updated', 'registered']);
}

function flush_rewrites(string $folder, array $arguments, array $options): void
{
    // This program runs outside the web server, so WordPress can't see that the server supports these rules.
    add_filter('got_rewrite', '__return_true');
    flush_rewrite_rules(isset($options['hard']));
    if (isset($options['hard']) && is_multisite()) {
        warn("WordPress can't generate .htaccess file for a multisite install.");
    }
    succeed('Rewrite rules flushed.');
}

function install_language(string $folder, array $arguments): void
{
    [$language] = $arguments;
    if (is_language_installed($language)) {
        echo "Language '$language' already installed.\n";
        succeed('Installed 0 of 1 languages (1 skipped).');
        return;
    }
    require_once ABSPATH . 'wp-admin/includes/translation-install.php';
    if (!wp_download_language_pack($language)) {
        fail("Language '$language' could not be installed.");
    }
    echo "Language '$language' installed.\n";
    succeed('Installed 1 of 1 languages.');
}

function switch_language(string $folder, array $arguments): void
{
    [$language] = $arguments;
    if (!is_language_installed($language)) {
        fail('Language not installed.');
    }
    // WordPress stores English as an empty setting.
    $value = $language === 'en_US' ? '' : $language;
    if ((string) get_option('WPLANG') === $value) {
        warn("Language '$language' already active.");
        return;
    }
    update_option('WPLANG', $value);
    succeed('Language activated.');
}

function is_language_installed(string $language): bool
{
    return $language === 'en_US' || in_array($language, get_available_languages(), true);
}

function run_code(string $folder, array $arguments): void
{
    eval($arguments[0]);
}

/** Runs the file, which gets the remaining words in `$args`. */
function run_file(string $folder, array $args): void
{
    $file = array_shift($args);
    if (!is_file($file)) {
        fail("'$file' does not exist.");
    }
    include $file;
}

<?php
namespace OrvelWpCli;

function print_version(string $folder): void
{
    echo read_version($folder), "\n";
}

function read_version(string $folder): string
{
    require "$folder/wp-includes/version.php";
    return $wp_version;
}

function check_installed(string $folder, array $arguments, array $options): void
{
    if (!is_blog_installed() || (isset($options['network']) && !is_multisite())) {
        exit(1);
    }
}

function install_site(string $folder, array $arguments, array $options): void
{
    if (is_blog_installed()) {
        echo "WordPress is already installed.\n";
        return;
    }
    create_tables($options);
    succeed('WordPress installed successfully.');
}

function install_network_of_sites(string $folder, array $arguments, array $options): void
{
    global $wpdb;
    if (is_multisite()) {
        fail('This already is a multisite installation.');
    }
    if (is_blog_installed()) {
        echo "Single site database tables already present.\n";
    } else {
        create_tables($options);
        echo "Created single site database tables.\n";
    }

    foreach ($wpdb->tables('ms_global') as $name => $table) {
        $wpdb->$name = $table;
    }
    install_network();
    // WordPress requests a made-up subdomain to check that all lead here. None works yet, so pretend that it does.
    add_filter('pre_http_request', fn() => ['response' => ['code' => 200]]);
    $address = parse_url(get_option('siteurl'));
    $domain = $address['host'] . (isset($address['port']) ? ":{$address['port']}" : '');
    $base = ($address['path'] ?? '') . '/';
    $hasSubdomains = isset($options['subdomains']);
    $result = populate_network(1, $domain, $options['admin_email'], $options['title'], $base, $hasSubdomains);
    if (is_wp_error($result)) {
        fail(describe($result));
    }
    echo "Set up multisite database tables.\n";

    $file = find_configuration($folder);
    $lines = write_definitions([
        'WP_ALLOW_MULTISITE' => true,
        'MULTISITE' => true,
        'SUBDOMAIN_INSTALL' => $hasSubdomains,
        'DOMAIN_CURRENT_SITE' => $domain,
        'PATH_CURRENT_SITE' => $base,
        'SITE_ID_CURRENT_SITE' => 1,
        'BLOG_ID_CURRENT_SITE' => 1,
    ]);
    write_file($file, add_to_configuration(file_get_contents($file), '$base = ' . write_text($base) . ";\n$lines"));
    echo "Added multisite constants to 'wp-config.php'.\n";
    succeed("Network installed. Don't forget to set up rewrite rules (and a .htaccess file, if using Apache).");
}

/** Prints the password if it was generated, because nobody would know it otherwise. */
function create_tables(array $options): void
{
    if (!is_email($options['admin_email'])) {
        fail("The '{$options['admin_email']}' email address is invalid.");
    }
    $password = $options['admin_password'] ?? wp_generate_password(18, false);
    if (!isset($options['admin_password'])) {
        echo "Admin password: $password\n";
    }
    wp_install($options['title'], $options['admin_user'], $options['admin_email'], true, '', wp_slash($password));
}

function print_updates(string $folder, array $arguments, array $options): void
{
    $current = read_version($folder);
    $branch = fn($version) => implode('.', array_slice(explode('.', $version), 0, 2));
    // Offer the newest version of each kind, so that a site can also stay on its branch.
    $updates = [];
    foreach (find_offers() as $offer) {
        $version = $offer->current;
        $kind = $branch($version) === $branch($current) ? 'minor' : 'major';
        if (version_compare($version, $updates[$kind]['version'] ?? $current, '>')) {
            $updates[$kind] = ['version' => $version, 'update_type' => $kind, 'package_url' => $offer->packages->full];
        }
    }
    krsort($updates);
    if ($updates) {
        print_items(array_values($updates), $options, ['version', 'update_type', 'package_url']);
    } else {
        succeed('WordPress is at the latest version.');
    }
}

function find_offers(): array
{
    wp_version_check([], true);
    return get_site_transient('update_core')->updates ?? fail('WordPress.org does not answer, so no updates are known.');
}

function update_core_files(string $folder, array $arguments, array $options): void
{
    $current = read_version($folder);
    $offer = isset($options['version']) ? describe_release($options['version']) : find_offers()[0];
    if (!version_compare($offer->current, $current, '>')) {
        succeed('WordPress is up to date.');
        return;
    }
    echo "Updating to version $offer->current...\n";
    require_once ABSPATH . 'wp-admin/includes/class-wp-upgrader.php';
    $skin = new \Automatic_Upgrader_Skin();
    $result = (new \Core_Upgrader($skin))->upgrade($offer);
    foreach ($skin->get_upgrade_messages() as $message) {
        echo describe($message), "\n";
    }
    if (!$result || is_wp_error($result)) {
        fail(is_wp_error($result) ? describe($result) : 'WordPress could not be updated.');
    }
    succeed('WordPress updated successfully.');
}

/** Describes a release the way WordPress.org would offer it. */
function describe_release(string $version): object
{
    if (!preg_match('/^\d+(\.\d+)+(-\w+)?$/', $version)) {
        fail("Invalid version: $version");
    }
    $address = "https://downloads.wordpress.org/release/wordpress-$version.zip";
    $packages = ['full' => $address, 'partial' => null, 'no_content' => null, 'new_bundled' => null, 'rollback' => null];
    return (object) [
        'response' => 'upgrade',
        'current' => $version,
        'version' => $version,
        'locale' => 'en_US',
        'download' => $address,
        'packages' => (object) $packages,
    ];
}

function update_tables(): void
{
    global $wp_db_version;
    require_once ABSPATH . 'wp-admin/includes/upgrade.php';
    $old = get_option('db_version');
    if ($old == $wp_db_version) {
        succeed("WordPress database already at latest db version $wp_db_version.");
        return;
    }
    wp_upgrade();
    succeed("WordPress database upgraded successfully from db version $old to $wp_db_version.");
}

<?php
// WP-CLI runs this with the arguments of `set-wp-password.php`. Separate steps would start WordPress three times.

require __DIR__ . '/set-wp-password.php';

try {
    delete_plugins(['akismet/akismet.php', 'hello.php']);
} catch (Throwable $error) {
    fwrite(STDERR, "Warning: The default plugins are still there: {$error->getMessage()}\n");
}

// Apache reads its rules from a file. WordPress only writes it if it detects Apache, and never for a network.
add_filter('got_rewrite', '__return_true');
flush_rewrite_rules(true);
if (is_multisite()) {
    insert_with_markers(ABSPATH . '.htaccess', 'WordPress', [
        'RewriteEngine On',
        'RewriteRule .* - [E=HTTP_AUTHORIZATION:%{HTTP:Authorization}]',
        'RewriteBase /',
        'RewriteRule ^index\.php$ - [L]',
        'RewriteRule ^([_0-9a-zA-Z-]+/)?wp-admin$ $1wp-admin/ [R=301,L]',
        'RewriteCond %{REQUEST_FILENAME} -f [OR]',
        'RewriteCond %{REQUEST_FILENAME} -d',
        'RewriteRule ^ - [L]',
        '# Each sub-site has the files of WordPress below its own path.',
        'RewriteRule ^([_0-9a-zA-Z-]+/)?(wp-(content|admin|includes).*) $2 [L]',
        'RewriteRule ^([_0-9a-zA-Z-]+/)?(.*\.php)$ $2 [L]',
        'RewriteRule . index.php [L]',
    ]);
}

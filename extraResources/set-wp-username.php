<?php
// WP-CLI runs this on a new site. The argument is the name that its only user should have, as Base64.

global $locale, $wpdb;
// In a network, WordPress has looked up the language of all sites, but not yet the one of this site.
$locale = null;
// Cleans the name like the login form does. In German, for example, it changes "ö" to "oe".
$name = sanitize_user(base64_decode($args[0]));
// WordPress has no function that changes a user name.
$wpdb->update($wpdb->users, ['user_login' => $name], ['ID' => 1]);
if (is_multisite()) {
    update_site_option('site_admins', [$name]);
}

<?php
// Run by WP-CLI on a new site. Gets the name that its one user was to have, as Base64.

global $locale, $wpdb;
// In a network the language of all sites has been looked up, and not yet that of this one.
$locale = null;
// What the form that signs people in makes of the name. In German, for example, "ö" becomes "oe" there.
$name = sanitize_user(base64_decode($args[0]));
// WordPress itself never changes a name.
$wpdb->update($wpdb->users, ['user_login' => $name], ['ID' => 1]);
if (is_multisite()) {
    update_site_option('site_admins', [$name]);
}

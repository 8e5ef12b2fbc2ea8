<?php
// WP-CLI runs this. The user name comes as an argument and the password from the environment, both as Base64.

$name = base64_decode($args[0]);
$user = get_user_by('login', $name) ?: get_user_by('login', sanitize_user($name, true));
if (!$user) {
    fwrite(STDERR, "Error: There is no user '$name'.\n");
    exit(1);
}
// The login form adds slashes to the password that it gets, so the stored one needs them too.
wp_set_password(wp_slash(base64_decode((string) getenv('ORVEL_WP_PASSWORD'))), $user->ID);

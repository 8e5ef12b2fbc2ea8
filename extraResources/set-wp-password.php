<?php
// Run by WP-CLI. Gets the user's name as an argument and the password from the environment, each as Base64.

$name = base64_decode($args[0]);
$user = get_user_by('login', $name) ?: get_user_by('login', sanitize_user($name, true));
if (!$user) {
    fwrite(STDERR, "Error: There is no user '$name'.\n");
    exit(1);
}
// The form that signs people in adds slashes to what they type.
wp_set_password(wp_slash(base64_decode((string) getenv('ORVEL_WP_PASSWORD'))), $user->ID);

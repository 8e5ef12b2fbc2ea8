<?php
// WP-CLI loads this before every command. Programs read its output, so notices from plugins must not appear there.
error_reporting(E_ALL & ~(E_DEPRECATED | E_USER_DEPRECATED | E_NOTICE | E_USER_NOTICE | E_WARNING | E_USER_WARNING));
ini_set('display_errors', 'stderr');

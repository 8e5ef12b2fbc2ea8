<?php
// Loaded by WP-CLI ahead of every command, whose output programs read: notices of plugins must not stand in it.
error_reporting(E_ALL & ~(E_DEPRECATED | E_USER_DEPRECATED | E_NOTICE | E_USER_NOTICE | E_WARNING | E_USER_WARNING));
ini_set('display_errors', 'stderr');

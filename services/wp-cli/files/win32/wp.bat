@echo off
rem Runs WP-CLI with the PHP of the site whose shell this is.
php "%~dp0..\wp-cli.phar" %*

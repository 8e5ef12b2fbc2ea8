@echo off
rem Runs Composer with the PHP of the site whose shell this is.
php "%~dp0..\bin\composer" %*

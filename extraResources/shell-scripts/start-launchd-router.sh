#!/bin/sh
# Gives the system the router as a daemon. $1 is its description, $2 the file in which it goes.
set -e

if [ -e "$2" ]; then
	launchctl unload "$2"
fi
# The system takes a description only from a file that nobody else can change.
umask 022
printf '%s\n' "$1" >"$2"
launchctl load "$2"

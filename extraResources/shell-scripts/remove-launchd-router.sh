#!/bin/sh
# Takes the router's daemon back. $1 is the file of its description.
set -e

launchctl unload "$1"
rm "$1"

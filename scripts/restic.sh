#!/bin/sh
# Since version 0.17.1, restic ends with 12 when a password is wrong, and the application asks for another one then. Earlier
# versions only say so.
case "$(/usr/bin/restic version)" in
"restic 0."[0-9].* | "restic 0.1"[0-6].* | "restic 0.17.0"*) ;;
*) exec /usr/bin/restic "$@" ;;
esac
{ errors=$(/usr/bin/restic "$@" 2>&1 >&3 3>&-); } 3>&1
status=$?
printf '%s\n' "$errors" >&2
case "$status:$errors" in
1:*"wrong password or no key found"*) exit 12 ;;
esac
exit "$status"

#!/usr/bin/env bash
# Starts the command-line client. The application installs a copy of this file as "orvelwp", with the two places filled
# in where they are first named.
set -e

# The client lies beside the real file, wherever a link to it may lie.
file="${BASH_SOURCE[0]}"
while [ -L "$file" ]; do
  folder="$(cd -P "$(dirname "$file")" >/dev/null && pwd)"
  file="$(readlink "$file")"
  case "$file" in
    /*) ;;
    *) file="$folder/$file" ;;
  esac
done
folder="$(cd -P "$(dirname "$file")" >/dev/null && pwd)"

export ORVELWP_APP_BINARY="__ORVELWP_APP_BINARY__"
export ORVELWP_CLI_SCRIPT="__ORVELWP_CLI_SCRIPT__"

client="$folder/orvelwp.js"
if [ "$ORVELWP_CLI_SCRIPT" != "__ORVELWP_CLI_SCRIPT__" ]; then
  client="$ORVELWP_CLI_SCRIPT"
  export ORVELWP_USER_DATA_PATH="${folder%/*}"
fi

binary="$ORVELWP_APP_BINARY"
if [ ! -f "$binary" ]; then
  binary="$folder/../../node_modules/node/bin/node"
fi
if [ ! -f "$binary" ]; then
  echo "Error: Orvel was not found at $binary"
  echo "Please ensure Orvel is properly installed."
  exit 1
fi

exec "$binary" --no-deprecation "$client" "$@"

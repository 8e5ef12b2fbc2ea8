import { shellEscape } from "../../../shared/helpers/escapeArguments.ts";
import type { Site } from "../../../shared/models/Site.ts";
import { serviceEnvToExports } from "../../../node/commands/serviceEnvToExports.ts";
import { findResource } from "../../../node/findResource.ts";
import { toTitle } from "./toTitle.ts";
import { type ShellServices, writeShellPath, writeSiteExports } from "../../sites/wordpress/siteEnvironment.ts";

/** A script that sets up a terminal for a site, and then starts the user's own shell. */
export function writePosixEntry(site: Site, services: ShellServices, customShellEntry: string): string {
  const startFiles = writeShellPath(findResource("shell-scripts", "site-shell"));
  return `#!/bin/sh
export DISABLE_AUTO_TITLE="true"
printf '\\033]0;%s Shell\\007' ${shellEscape(toTitle(site.name))}

# The site's programs come before all others.
echo "Setting Orvel environment variables..."
user_path=$PATH
${writeSiteExports(services)}
${serviceEnvToExports(services.database ?? undefined)}

echo "----"
echo "WP-CLI:   $(wp --version)"
echo "Composer: $(composer --no-interaction --version 2> /dev/null | head -n 1 | cut -d " " -f 3-4)"
echo "PHP:      $(php -r "echo PHP_VERSION;")"
echo "MySQL:    $(mysql --version)"
echo "----"

cd "${writeShellPath(site.paths.webRoot)}"
${customShellEntry}

# What runs in this shell is no part of the application.
unset NODE_ENV NODE_COMPILE_CACHE

echo "Launching shell: $SHELL ..."
# The start files of the user's shell may put other programs first. So the site's take their place again after these.
export ORVEL_SITE_PATH="\${PATH%":$user_path"}"
case "\${SHELL##*/}" in
bash*)
	exec "$SHELL" --rcfile "${startFiles}/bashrc"
	;;
zsh*)
	export ORVEL_USER_ZDOTDIR="$ZDOTDIR" ZDOTDIR="${startFiles}"
	exec "$SHELL"
	;;
fish*)
	exec "$SHELL" --init-command 'set PATH $ORVEL_SITE_PATH (string replace "$ORVEL_SITE_PATH:" "" "$PATH")'
	;;
esac
exec "\${SHELL:-/bin/sh}"
`;
}

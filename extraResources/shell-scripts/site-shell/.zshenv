# First start file of a site's zsh. The user's own ones follow and may put other programs first on the path, so the
# site's take their place again before the first prompt.
if [ -n "$ORVEL_USER_ZDOTDIR" ]; then
	export ZDOTDIR="$ORVEL_USER_ZDOTDIR"
else
	unset ZDOTDIR
fi
unset ORVEL_USER_ZDOTDIR

orvel_restore_path() {
	PATH=$ORVEL_SITE_PATH:${PATH/"$ORVEL_SITE_PATH:"}
	precmd_functions=(${precmd_functions:#orvel_restore_path})
	unfunction orvel_restore_path
}
precmd_functions+=(orvel_restore_path)

if [ -f "${ZDOTDIR:-$HOME}/.zshenv" ]; then
	. "${ZDOTDIR:-$HOME}/.zshenv"
fi

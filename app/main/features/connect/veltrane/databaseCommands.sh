#!/bin/sh
# Works on the database of an environment, which may be that of somebody's live site. Everything is one command, because a
# lost connection could leave the site between two. It goes on without the connection, and writes to it only when it is
# done: programs end when nobody reads what they write.
#
# Values come in front: `install` is the name of the environment, `task` one of the functions at the end, and `id` that of
# the transfer. To try it there by hand: install=shop task=tell_outcome id=x sh databaseCommands.sh
: "${install:?}" "${task:?}" "${id:?}"

public=/sites/$install
private=$public/_velprivate
dump=$private/autoload-$id.sql
backup=$private/orvel-backup.sql
# Of a database that nobody has put back in time.
old_backup=$private/orvel-backup-old.sql
configuration=$public/wp-config.php
# Comes back as a file, because a full disk can cut off the new one.
old_configuration=$private/orvel-old-config.php
# Is there while somebody works on the database or its backup, and later only if that could not be put back. Holds the old
# prefix and the id of the replacement from the moment when there is something to put back.
note=$private/orvel-push.running
# Is there while somebody ends what another one has left.
heir=$private/orvel-push.heir
# Followed by the outcome: tells it to whoever has lost the connection. Holds the latest notes.
result=$private/orvel-push

trap '' HUP PIPE

run_wp() { wp "$@" --skip-plugins --skip-themes; }
is_old() { [ "$(find "$1" ! -mmin -1 2> /dev/null)" ]; }

# Shows that somebody is still at it, since a later connection may not see the processes of an earlier one.
hold() {
  (while kill -0 $$ && [ -f "$note" ]; do touch -c "$note"; sleep 1; done) > /dev/null 2>&1 &
  holder=$!
}

# Views and triggers may belong to another account, for example since the host has moved the site. Nobody can create them for
# others, so they become our own. If the file can't be read to its end, the last words make `mysql` fail.
read_backup() { LC_ALL=C sed '/^\/\*!50/s/DEFINER=`[^`]*`@`[^`]*`//' "$backup" || echo "The rest is missing."; }

# As long as WordPress finds none of its tables, its installer makes anybody an administrator. So whoever replaces the database
# keeps one of them, until those of the dump are there. These functions take the prefixes that WordPress may look for.
close_installer() {
  for each in "$@"; do echo "CREATE TABLE IF NOT EXISTS \`${each}links\` (link_id INT PRIMARY KEY);"; done | mysql "wp_$install"
}

drop_tables() {
  kept=$(printf "'%slinks', " "$@")
  {
    # Names can have any letter, whatever the usual encoding of the client.
    echo "SET FOREIGN_KEY_CHECKS = 0, group_concat_max_len = 100000000; SET NAMES utf8mb4;"
    for type in VIEW TABLE; do
      echo "SELECT COALESCE(CONCAT('DROP $type ', GROUP_CONCAT('\`', REPLACE(TABLE_NAME, '\`', '\`\`'), '\`')), 'DO 0') INTO @drop"
      echo "FROM information_schema.TABLES WHERE TABLE_SCHEMA = DATABASE() AND TABLE_NAME NOT IN ($kept '')"
      echo "AND IF(TABLE_TYPE = 'VIEW', 'VIEW', 'TABLE') = '$type'; PREPARE task FROM @drop; EXECUTE task;"
    done
  } | mysql "wp_$install"
}

# Not every database has this table. The first argument is the dump.
drop_kept_tables() {
  file=$1
  shift
  for each in "$@"; do
    LC_ALL=C grep -qF "CREATE TABLE \`${each}links\`" "$file" || echo "DROP TABLE IF EXISTS \`${each}links\`;"
  done | mysql "wp_$install"
}

put_back() {
  new_prefix=$(wp config get table_prefix)
  set -- "$old_prefix" "${new_prefix:-$old_prefix}"
  close_installer "$@"
  if [ -f "$old_configuration" ]; then mv -f "$old_configuration" "$configuration"; fi
  # The database itself may have gone.
  drop_tables "$@" || { run_wp db reset --yes && close_installer "$@"; } || return
  read_backup | mysql "wp_$install" || return
  drop_kept_tables "$backup" "$@"
  if [ "$(wp config get table_prefix)" != "$old_prefix" ]; then run_wp config set table_prefix "$old_prefix"; fi
}

# The database server may have ended, for example for want of memory, and needs a moment to start again.
put_back_patiently() {
  for pause in 0 3 10 30 60; do
    sleep "$pause"
    if put_back; then return; fi
  done
  return 1
}

finish() {
  kill "$holder"
  head -n 99 "$result.$1" >> "$note"
  mv -f "$note" "$result.$1"
  rm -f "$old_configuration" "$private"/autoload-*.tried
} 2> /dev/null

# Waits until there is no note. If nobody has been at it for a minute, the old database comes back, but not when its backup
# has gone, or an hour after this could have begun: by then people may have helped themselves, and their site has new content.
settle() {
  while [ -f "$note" ]; do
    if ! is_old "$note"; then sleep 1; continue; fi
    if is_old "$heir"; then rm -f "$heir"; fi
    if ! (set -C; : > "$heir") 2> /dev/null; then sleep 1; continue; fi
    if ! is_old "$note"; then :
    elif ! read -r old_prefix old_id < "$note"; then rm -f "$note" "$old_configuration"
    elif [ ! -f "$backup" ]; then finish broken
    else
      # Keeps the time of the note, which each try makes new.
      tried=$private/autoload-$old_id.tried
      [ -f "$tried" ] || touch -r "$note" "$tried"
      if [ "$(find "$note" "$tried" -mmin +60 2> /dev/null)" ]; then mv -f "$backup" "$old_backup"; finish broken
      else
        touch -c "$note"
        hold
        rm -f "$private/autoload-$old_id.sql"
        if put_back > /dev/null 2>&1; then finish restored
        else
          rm -f "$heir"
          echo outcome=broken
          echo "An earlier push has left no working database there."
          exit
        fi
      fi
    fi
    rm -f "$heir"
  done
}

# Only whoever has made the note may touch the database and its backup: people push from several computers.
claim() {
  for _ in 1 2 3 4 5 6 7 8 9; do
    settle
    if (set -C; : > "$note") 2> /dev/null; then hold; return; fi
  done
  return 1
}

# Also removes dumps for which nobody has come back in two hours. Writes the prefix of the tables, or why there is no dump: a
# view whose table has gone is enough.
export_database() {
  claim || exit
  find "$private" -maxdepth 1 \( -name 'autoload*.sql' -o -name '.autoload*.sql.*' \) -cmin +120 -exec rm -f {} +
  if reason=$(run_wp db export "$@" --no-tablespaces=true 2>&1); then echo "table_prefix=$(wp config get table_prefix)"
  else echo "$reason"; fi
  rm -f "$note"
}

prepare_replacement() {
  [ "$old_prefix" ] || return
  # Once more, since the upload may have taken an hour, and a live site gets orders and comments meanwhile.
  run_wp db export "$backup" --no-tablespaces=true || return
  [ "$(wc -c < "$dump")" -eq "${size:?}" ] || return
  # On a full disk, the backup may lack its end without a complaint. Then there is no room for this line either.
  echo >> "$backup" || return
  if [ -f "$configuration" ]; then cp -p "$configuration" "$old_configuration" || return; fi
  echo "$old_prefix $id" > "$note"
}

use_dump() {
  : "${prefix:=$old_prefix}"
  close_installer "$old_prefix" "$prefix" && drop_tables "$old_prefix" "$prefix" || return
  # First, because neither WordPress nor WP-CLI knows tables with another prefix.
  if [ "$prefix" != "$old_prefix" ]; then run_wp config set table_prefix "$prefix" || return; fi
  mysql "wp_$install" < "$dump" || return
  while [ $# -gt 0 ]; do
    run_wp search-replace "$1" "$2" ${3:+"$3"} --skip-columns=guid --precise --all-tables || return
    shift 3
  done
  # Last, because PHP may go on for some seconds with the old configuration that it has cached.
  drop_kept_tables "$dump" "$old_prefix" "$prefix"
}

# The tasks.

# Keeps the database for a replacement that fails.
back_up() { export_database "$backup"; }

# The dump is for a pull, which names it from the folder in which commands begin.
create_dump() {
  export_database "sites/$install/_velprivate/autoload-$id.sql" --single-transaction --quick --lock-tables=false
}

# Needs the backup and the new dump, of `size` bytes. The tables in it have this `prefix`; without one, the configuration
# keeps the old one. Arguments: what stands in the dump, what is to take its place, and "--regex" or nothing, again and again.
# Writes the outcome, and then why it is not the wanted one.
replace() {
  trap 'rm -f "$dump"' EXIT
  claim || exit 0
  old_prefix=$(wp config get table_prefix)
  if reason=$(prepare_replacement 2>&1); then
    if reason=$(use_dump "$@" 2>&1); then finish pushed; echo outcome=pushed
    # The dump makes room for the old database.
    elif rm -f "$dump"; put_back_patiently > /dev/null 2>&1; then finish restored; echo outcome=restored
    else echo outcome=broken; fi
  else rm -f "$note" "$old_configuration"; fi
  echo "$reason"
}

# Of the replacement with this id. Also removes its dump.
tell_outcome() {
  trap 'rm -f "$dump"' EXIT
  settle
  for outcome in pushed restored broken; do
    if grep -qsw "$id" "$result.$outcome"; then echo "outcome=$outcome"; fi
  done
}

"$task" "$@"

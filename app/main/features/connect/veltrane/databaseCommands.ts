// How a push replaces the database of an environment. Each of these commands is a single one, because a lost connection
// could leave a live site between two of them. They go on without it, and write to it only when they are done: programs
// end when nobody reads what they write. All names in them have been checked.

export type Outcome =
  | "pushed"
  /** The new database did not work, so the old one is back. */
  | "restored"
  /** The old database could not be put back either. Only the backup has it. */
  | "broken"
  /** Nothing has been replaced. */
  | "unchanged";

export interface Replacement {
  /** By which its outcome is found, since that of an earlier push may still be there. */
  id: string;
  dumpSizeBytes: number;
  /** Of the tables in the dump. If nobody knows it, the configuration keeps the old one. */
  prefix: string | undefined;
  /** What stands in the dump, and what is to take its place. */
  addresses: { old: string; new: string; isPattern?: boolean }[];
}

/** What people read. */
export const lostConnection = "There is no connection to Veltrane.";

const options = "--skip-plugins --skip-themes";
const createExport = (file: string) => `wp ${options} db export --no-tablespaces=true ${file}`;

/**
 * Below the folder from which a dump is sent, and below the public folder of the environment. Each transfer has a file of its
 * own: others may push and pull at the same time.
 */
export const getTransferFile = (id: string) => `_velprivate/autoload-${id}.sql`;

function findPlaces(installName: string) {
  const publicFolder = `/sites/${installName}`;
  const folder = `${publicFolder}/_velprivate`;
  return {
    folder,
    getDump: (id: string) => `${publicFolder}/${getTransferFile(id)}`,
    backup: `${folder}/orvel-backup.sql`,
    /** Of a database that nobody has put back in time. */
    oldBackup: `${folder}/orvel-backup-old.sql`,
    configuration: `${publicFolder}/wp-config.php`,
    oldConfiguration: `${folder}/orvel-old-config.php`,
    /**
     * Is there while somebody works on the database or its backup, and later only if that could not be put back. Holds the
     * old prefix and the id of the replacement from the moment when there is something to put back.
     */
    note: `${folder}/orvel-push.running`,
    /** Is there while somebody ends what another one has left. */
    heir: `${folder}/orvel-push.heir`,
    /** Followed by the outcome: tells it to whoever has lost the connection. Holds the latest notes. */
    result: `${folder}/orvel-push`,
  };
}

/**
 * Only whoever has made the note may touch the database and its backup: people push from several computers. They show that
 * they are still at it by touching the note, since a later connection may not see the processes of an earlier one. The old
 * configuration comes back as a file, because a full disk can cut off the new one.
 *
 * `settle` waits until there is no note. If nobody has been at it for a minute, the old database comes back, but not after an
 * hour or when its backup has gone: by then people may have helped themselves, and their site has new content.
 */
function defineFunctions(installName: string): string {
  const { backup, configuration, getDump, heir, note, oldBackup, oldConfiguration, result } = findPlaces(installName);
  return `
    trap "" HUP PIPE;
    hold() { (while kill -0 $$ && [ -f ${note} ]; do touch -c ${note}; sleep 1; done) > /dev/null 2>&1 & holder=$!; };
    put_back() {
      if [ -f ${oldConfiguration} ]; then mv -f ${oldConfiguration} ${configuration}; fi;
      wp db reset --yes ${options} && mysql wp_${installName} < ${backup} &&
      if [ "$(wp config get table_prefix)" != "$prefix" ]; then wp config set table_prefix "$prefix" ${options}; fi;
    };
    finish() {
      kill $holder;
      head -n 99 ${result}.$1 >> ${note};
      mv -f ${note} ${result}.$1;
      rm -f ${oldConfiguration};
    } 2> /dev/null;
    is_old() { [ "$(find $1 ! -mmin -1 2> /dev/null)" ]; };
    settle() {
      while [ -f ${note} ]; do
        if ! is_old ${note}; then sleep 1; continue; fi;
        if is_old ${heir}; then rm -f ${heir}; fi;
        if ! (set -C; : > ${heir}) 2> /dev/null; then sleep 1; continue; fi;
        if ! is_old ${note}; then :;
        elif ! read prefix id < ${note}; then rm -f ${note} ${oldConfiguration};
        elif [ ! -f ${backup} ]; then finish broken;
        elif [ "$(find ${note} -mmin +60)" ]; then mv -f ${backup} ${oldBackup}; finish broken;
        else
          touch -c ${note};
          hold;
          rm -f ${getDump("$id")};
          if put_back > /dev/null 2>&1; then finish restored; else
            rm -f ${heir};
            echo outcome=broken;
            echo "An earlier push has left no working database there.";
            exit;
          fi;
        fi;
        rm -f ${heir};
      done;
    };
    claim() {
      for turn in 1 2 3 4 5 6 7 8 9; do
        settle;
        if (set -C; : > ${note}) 2> /dev/null; then hold; return; fi;
      done;
      return 1;
    };`;
}

/** Tells how a replacement has ended, and removes the dump. */
export function createOutcomeCommand(installName: string, id: string): string {
  const { getDump, result } = findPlaces(installName);
  return toLine(`
    ${defineFunctions(installName)}
    trap "rm -f ${getDump(id)}" EXIT;
    settle;
    for outcome in pushed restored broken; do if grep -qsw ${id} ${result}.$outcome; then echo outcome=$outcome; fi; done`);
}

/** Keeps the database in a file for a replacement that fails. */
export function createBackupCommand(installName: string): string {
  return createExportCommand(installName, createExport(findPlaces(installName).backup));
}

/** Brings the database into a file that a pull can take. `file` is relative to the folder in which commands begin. */
export function createPullCommand(installName: string, file: string): string {
  return createExportCommand(
    installName,
    `wp ${options} db export ${file} --no-tablespaces=true --single-transaction --quick --lock-tables=false`,
  );
}

/**
 * Nobody replaces the database meanwhile. Also tells the prefix of its tables, and removes dumps for which nobody has come
 * back in two hours.
 */
function createExportCommand(installName: string, step: string): string {
  const { folder, note } = findPlaces(installName);
  return toLine(`
    ${defineFunctions(installName)}
    claim || exit;
    find ${folder} -name "*autoload*" -cmin +120 -exec rm -f {} +;
    ${step} && echo "table_prefix=$(wp config get table_prefix)";
    code=$?;
    rm -f ${note};
    exit $code`);
}

/**
 * Needs the new dump. Writes the outcome, and then why it is not the wanted one. The dump makes room for the old database if
 * that has to come back.
 */
export function createReplaceCommand(installName: string, replacement: Replacement): string {
  const { backup, configuration, getDump, note, oldConfiguration } = findPlaces(installName);
  const { addresses, dumpSizeBytes, id, prefix } = replacement;
  const dump = getDump(id);
  const steps = [
    `wp db reset --yes ${options}`,
    `mysql wp_${installName} < ${dump}`,
    // First, because WP-CLI finds no WordPress in tables with another prefix.
    ...(prefix ? [`if [ "$prefix" != ${prefix} ]; then wp config set table_prefix ${prefix} ${options}; fi`] : []),
    ...addresses.map(
      (address) =>
        `wp search-replace '${address.old}' '${address.new}' ${address.isPattern ? "--regex " : ""}--skip-columns=guid --precise ${options} --all-tables`,
    ),
  ];
  const preparations = [
    `[ "$prefix" ]`,
    // Once more, since the upload may have taken an hour, and a live site gets orders and comments meanwhile.
    createExport(backup),
    `[ $(wc -c < ${dump}) -eq ${dumpSizeBytes} ]`,
    // On a full disk, the backup may lack its end without a complaint. Then there is no room for this line either.
    `echo >> ${backup}`,
    `if [ -f ${configuration} ]; then cp -p ${configuration} ${oldConfiguration}; fi`,
    `echo "$prefix" ${id} > ${note}`,
  ];
  return toLine(`
    ${defineFunctions(installName)}
    trap "rm -f ${dump}" EXIT;
    claim || exit 0;
    prefix=$(wp config get table_prefix);
    if reason=$( { ${preparations.join(" && ")}; } 2>&1); then
      if reason=$( { ${steps.join(" && ")}; } 2>&1); then finish pushed; echo outcome=pushed;
      elif rm -f ${dump}; put_back > /dev/null 2>&1; then finish restored; echo outcome=restored;
      else echo outcome=broken; fi;
    else rm -f ${note} ${oldConfiguration}; fi;
    echo "$reason"`);
}

export function readOutcome(output: string): Outcome {
  return (/^outcome=(\w+)$/m.exec(output)?.[1] as Outcome | undefined) ?? "unchanged";
}

/** Of a command that has exported a database. */
export function readTablePrefix(output: string): string {
  const prefix = /table_prefix=([^ \n]+)/.exec(output)?.[1];
  if (!prefix) throw new Error("table_prefix not found for remote site");
  return prefix;
}

const toLine = (script: string) => script.trim().replace(/\s*\n\s*/g, " ");

<?php
namespace OrvelWpCli;

const SERIALIZED = '^[[:space:]]*[aCOs]:[0-9]+:';
const ROWS_AT_ONCE = 500;
/** So many bytes are below all limits of the server, though not of every column. */
const ALWAYS_FITS = 1000000;

/** Changes everything or, if something fails, nothing. */
function search_and_replace(string $folder, array $arguments, array $options): void
{
    [$old, $new] = $arguments;
    if ($old === $new) {
        warn("Replacement value '$old' is identical to search value '$new'. Skipping operation.");
        return;
    }
    $isPattern = isset($options['regex']);
    $replace = $isPattern
        ? fn(string $text) => preg_replace("\1$old\1", $new, $text) ?? fail(preg_last_error_msg())
        : fn(string $text) => str_replace($old, $new, $text);
    $matches = $isPattern ? 'REGEXP ' . quote($old) : 'LIKE BINARY ' . quote('%' . addcslashes($old, '\\%_') . '%');
    mysqli_report(MYSQLI_REPORT_ERROR | MYSQLI_REPORT_STRICT);
    $total = 0;
    $report = [];
    try {
        // Otherwise the server would cut off values that have become too long.
        query("SET SESSION sql_mode = 'STRICT_ALL_TABLES'");
        query('START TRANSACTION');
        $columns = find_columns(array_slice($arguments, 2), $options);
        $found = find_matches($columns, $matches);
        foreach ($columns as $column) {
            ['table' => $table, 'name' => $name] = $column;
            $bySql = $byPhp = 0;
            if ($found[$table][$name]) {
                $where = "`$name` $matches";
                $isSerialized = "LEFT(`$name`, 30) REGEXP '" . SERIALIZED . "'";
                $bySql = $isPattern ? 0 : replace_by_sql($column, "$where AND NOT $isSerialized", $old, $new);
                $byPhp = replace_by_php($column, $isPattern ? $where : "$where AND $isSerialized", $replace);
            }
            $total += $bySql + $byPhp;
            $report[] = [$table, $name, $bySql + $byPhp, $byPhp ? 'PHP' : 'SQL'];
        }
        query('COMMIT');
    } catch (\mysqli_sql_exception $error) {
        fail($error->getMessage());
    }
    wp_cache_flush();
    print_table(['Table', 'Column', 'Replacements', 'Type'], $report);
    succeed($total === 1 ? 'Made 1 replacement.' : "Made $total replacements.");
}

/** Returns the columns that contain text, with the maximum length of their values. */
function find_columns(array $patterns, array $options): array
{
    global $wpdb;
    $columns = query("SELECT TABLE_NAME AS `table`, COLUMN_NAME AS name,
            CHARACTER_MAXIMUM_LENGTH AS characters, CHARACTER_OCTET_LENGTH AS bytes
        FROM information_schema.COLUMNS JOIN information_schema.TABLES USING (TABLE_SCHEMA, TABLE_NAME)
        WHERE TABLE_SCHEMA = DATABASE() AND TABLE_TYPE = 'BASE TABLE' AND TABLE_NAME LIKE " . quote_start($wpdb->prefix) . "
            AND CHARACTER_SET_NAME IS NOT NULL AND DATA_TYPE NOT IN ('enum', 'set') AND EXTRA NOT LIKE '% GENERATED'
        ORDER BY TABLE_NAME, ORDINAL_POSITION");
    $tables = isset($options['all-tables-with-prefix']) ? array_column($columns, 'table') : $wpdb->tables();
    $names = isset($options['include-columns']) ? explode(',', $options['include-columns']) : null;
    return array_filter($columns, function ($column) use ($patterns, $tables, $names) {
        $isNamed = array_filter($patterns, fn($pattern) => fnmatch($pattern, $column['table']));
        $isChosen = $patterns ? $isNamed : in_array($column['table'], $tables, true);
        return $isChosen && ($names === null || in_array($column['name'], $names, true));
    });
}

/** Returns for each table which of its columns have a match. Reads a table once, not once for every column. */
function find_matches(array $columns, string $matches): array
{
    $tests = [];
    foreach ($columns as ['table' => $table, 'name' => $name]) {
        $tests[$table][] = "MAX(`$name` $matches) AS `$name`";
    }
    $found = [];
    foreach ($tests as $table => $list) {
        [$found[$table]] = query('SELECT ' . implode(', ', $list) . " FROM `$table`");
    }
    return $found;
}

/** Replaces inside the server, so that the values needn't be loaded into this program's memory. */
function replace_by_sql(array $column, string $where, string $old, string $new): int
{
    ['table' => $table, 'name' => $name, 'characters' => $characters, 'bytes' => $bytes] = $column;
    $result = "REPLACE(`$name`, " . quote($old) . ', ' . quote($new) . ')';
    // For most values this shows that they fit, without making the new one twice more.
    $growth = max(1, ceil(strlen($new) / max(1, strlen($old))));
    $isShort = "LENGTH(`$name`) * $growth <= " . min($characters, $bytes, ALWAYS_FITS);
    $fits = "($isShort OR CHAR_LENGTH($result) <= $characters AND LENGTH($result) <= $bytes)";
    if (strlen($new) > strlen($old) && $characters <= 0xFFFF) {
        [['count' => $count]] = query("SELECT COUNT(*) AS count FROM `$table` WHERE $where AND NOT ($fits)");
        warn_of_long($column, $count);
    }
    return query("UPDATE `$table` SET `$name` = $result WHERE $where AND $fits");
}

/** Loads only one value at a time into memory. */
function replace_by_php(array $column, string $where, callable $replace): int
{
    ['table' => $table, 'name' => $name] = $column;
    if (!query("SELECT 1 FROM `$table` WHERE $where LIMIT 1")) {
        return 0;
    }
    $keys = array_column(query("SHOW KEYS FROM `$table` WHERE Key_name = 'PRIMARY'"), 'Column_name');
    if (!$keys) {
        warn("No primary keys for table '$table', so values of '$name' stay as they are.");
        return 0;
    }
    $key = '(`' . implode('`, `', $keys) . '`)';
    $order = trim($key, '()');
    $after = '';
    $count = $tooLong = 0;
    do {
        $rows = query("SELECT $order FROM `$table` WHERE $where $after ORDER BY $order LIMIT " . ROWS_AT_ONCE);
        foreach ($rows as $row) {
            $place = '(' . implode(', ', array_map('OrvelWpCli\quote', $row)) . ')';
            [['value' => $value]] = query("SELECT `$name` AS value FROM `$table` WHERE $key = $place");
            $replaced = replace_in_value($value, $replace);
            if (mb_strlen($replaced) > $column['characters'] || strlen($replaced) > $column['bytes']) {
                $tooLong++;
            } elseif ($replaced !== $value) {
                $count += query("UPDATE `$table` SET `$name` = " . quote($replaced) . " WHERE $key = $place");
            }
            $after = "AND $key > $place";
        }
    } while (count($rows) === ROWS_AT_ONCE);
    warn_of_long($column, $tooLong);
    return $count;
}

function warn_of_long(array $column, int $count): void
{
    if ($count > 0) {
        $place = "$column[table].$column[name]";
        warn("$count values of '$place' stay as they are, since they would become too long.");
    }
}

/** Returns the rows, or the number of changed rows. */
function query(string $statement)
{
    global $wpdb;
    $result = mysqli_query($wpdb->dbh, $statement);
    return $result instanceof \mysqli_result ? $result->fetch_all(MYSQLI_ASSOC) : mysqli_affected_rows($wpdb->dbh);
}

function quote(string $text): string
{
    global $wpdb;
    return "'" . mysqli_real_escape_string($wpdb->dbh, $text) . "'";
}

function quote_start(string $text): string
{
    return quote(addcslashes($text, '\\%_') . '%');
}

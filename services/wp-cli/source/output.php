<?php
namespace OrvelWpCli;

function succeed(string $message): void
{
    echo "Success: $message\n";
}

function warn(string $message): void
{
    fwrite(STDERR, "Warning: $message\n");
}

/** Prints the message and ends the program. */
function fail(string $message): void
{
    fwrite(STDERR, "Error: $message\n");
    may_end(true);
    exit(1);
}

/** Prints the items the way `--format`, `--fields` and `--field` ask for. */
function print_items(array $items, array $options, array $defaultFields): void
{
    if (isset($options['field'])) {
        foreach ($items as $item) {
            echo pick($item, [$options['field']])[$options['field']], "\n";
        }
        return;
    }
    $fields = isset($options['fields']) ? explode(',', $options['fields']) : $defaultFields;
    $rows = [];
    foreach ($items as $item) {
        $rows[] = pick($item, $fields);
    }
    print_result($rows, $fields, $rows, $options);
}

function print_item(array $item, array $options, array $defaultFields): void
{
    $row = pick($item, isset($options['fields']) ? explode(',', $options['fields']) : $defaultFields);
    print_result($row, ['Field', 'Value'], array_map(null, array_keys($row), $row), $options);
}

/** Prints the result as JSON, or as rows below their heads. */
function print_result(array $result, array $heads, array $rows, array $options): void
{
    $format = $options['format'] ?? 'table';
    if ($format === 'json') {
        echo json_encode($result), "\n";
    } elseif ($format === 'csv') {
        $output = fopen('php://output', 'w');
        foreach (array_merge([$heads], $rows) as $row) {
            fputcsv($output, $row, ',', '"', '');
        }
    } elseif ($format === 'table') {
        print_table($heads, $rows);
    } else {
        fail("The format '$format' is not available in the small WP-CLI that comes with Orvel.");
    }
}

function pick(array $item, array $fields): array
{
    $row = [];
    foreach ($fields as $field) {
        if (!array_key_exists($field, $item)) {
            fail("Invalid field: $field.");
        }
        $row[$field] = $item[$field];
    }
    return $row;
}

/** In a terminal, the cells get lines around them. Other programs get tabs between the cells. */
function print_table(array $heads, array $rows): void
{
    $lines = array_map('array_values', array_merge([$heads], $rows));
    if (!stream_isatty(STDOUT)) {
        foreach ($lines as $line) {
            echo implode("\t", $line), "\n";
        }
        return;
    }
    $widths = [];
    foreach (array_keys($heads) as $column) {
        $widths[] = max(array_map('mb_strwidth', array_column($lines, $column)));
    }
    $border = '+' . implode('+', array_map(fn($width) => str_repeat('-', $width + 2), $widths)) . "+\n";
    foreach ($lines as $number => $line) {
        $cells = array_map(fn($text, $width) => " $text" . str_repeat(' ', $width - mb_strwidth($text) + 1), $line, $widths);
        echo $number < 2 ? $border : '', '|', implode('|', $cells), "|\n";
    }
    echo $border;
}

<?php
namespace OrvelWpCli;

/** Replaces in a value of the database. One that PHP has serialized stays whole, and so does what it holds in turn. */
function replace_in_value(string $value, callable $replace): string
{
    $plain = $replace($value);
    if ($plain === $value) {
        return $value;
    }
    $serialized = trim($value);
    $place = 0;
    $replaced = replace_in_serialized($serialized, $place, $replace);
    return $replaced !== null && $place === strlen($serialized) ? $replaced : $plain;
}

/**
 * Gives the one item that begins at this place, which then is the place behind it; null where there is none. To read it
 * as text needs none of the classes that it may name.
 */
function replace_in_serialized(string $text, int &$place, callable $replace): ?string
{
    if (preg_match('/\G(?:N|[bidrR]:[^;{}"]*|E:\d+:"[^"]*");/', $text, $found, 0, $place)) {
        $place += strlen($found[0]);
        return $found[0];
    }
    // What a class has written in a way of its own.
    if (preg_match('/\GC:\d+:"[^"]*":(\d+):\{/', $text, $found, 0, $place)) {
        $item = substr($text, $place, strlen($found[0]) + $found[1] + 1);
        $place += strlen($item);
        return $item;
    }
    if (preg_match('/\Gs:(\d+):"/', $text, $found, 0, $place)) {
        $start = $place + strlen($found[0]);
        $place = $start + $found[1] + 2;
        if (substr($text, $place - 2, 2) !== '";') {
            return null;
        }
        $replaced = replace_in_value(substr($text, $start, $found[1]), $replace);
        return sprintf('s:%d:"%s";', strlen($replaced), $replaced);
    }
    if (!preg_match('/\G(?:a|O:\d+:"([^"]+)"):(\d+):\{/', $text, $found, 0, $place)) {
        return null;
    }
    $start = $place;
    $place += strlen($found[0]);
    $items = $found[0];
    for ($number = 0; $number < $found[2]; $number++) {
        // The names of members stay as they are.
        $name = replace_in_serialized($text, $place, 'strval');
        $value = $name === null ? null : replace_in_serialized($text, $place, $replace);
        if ($value === null) {
            return null;
        }
        $items .= $name . $value;
    }
    if (($text[$place++] ?? '') !== '}') {
        return null;
    }
    // Only its class knows what an object may hold.
    return in_array($found[1], ['', 'stdClass'], true) ? "$items}" : substr($text, $start, $place - $start);
}

<?php
namespace OrvelWpCli;

/** Replaces text in a value of the database. Data that PHP has serialized stays valid, even if it is nested. */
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
 * Returns the item at `$place` with its text replaced, and moves `$place` behind it. Returns null if there is no valid
 * item. Works on the text, because the classes that it names may not be loaded.
 */
function replace_in_serialized(string $text, int &$place, callable $replace): ?string
{
    if (preg_match('/\G(?:N|[bidrR]:[^;{}"]*|E:\d+:"[^"]*");/', $text, $found, 0, $place)) {
        $place += strlen($found[0]);
        return $found[0];
    }
    // The class has written this in its own format, so leave it unchanged.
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
        // Keep the names of members unchanged.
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
    // Leave other objects unchanged: only their class knows what they may hold.
    return in_array($found[1], ['', 'stdClass'], true) ? "$items}" : substr($text, $start, $place - $start);
}

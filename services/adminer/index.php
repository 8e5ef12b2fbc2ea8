<?php
/**
 * Opens the database tool, signed in to the database of one site. The application runs PHP's own server for it, with
 * environment variables that say which site it is.
 *
 * Whoever gets past this page can do anything to the database. So only the browser that the application has opened may
 * do so: first with a key that works once, then with a cookie.
 */

// Prevents DNS rebinding, where a page from outside reaches this server through its own domain.
if ( ! preg_match( '/^(localhost|127\.0\.0\.1):\d+$/D', $_SERVER['HTTP_HOST'] ?? '' ) ) {
	orvel_refuse();
}

// Each run of the server uses another name, so that old cookies are ignored.
session_name( 'adminer_' . getenv( 'ADMINER_SESSION_TOKEN' ) );
// The tab may stay open for days, so PHP must not delete old sessions. The application removes them.
ini_set( 'session.gc_probability', '0' );
// The tool resumes its session in the middle of a page, when it is too late for PHP to send headers.
session_cache_limiter( '' );
if ( isset( $_GET['key'] ) ) {
	orvel_sign_in();
}
orvel_check_session();

if ( ! isset( $_GET['username'] ) ) {
	$_GET['username'] = getenv( 'DB_USER' );
	$_GET['db']       = getenv( 'DB_DATABASE' );
}
// With a password here, the tool doesn't ask for one. It connects with the real one, which isn't in the session.
$_SESSION['pwds']['server'][''][ getenv( 'DB_USER' ) ] = '';
// Otherwise each page would ask the tool's website for a newer version.
$_COOKIE['adminer_version'] = '';
// Some versions of the tool ignore the socket in DB_HOST.
ini_set( 'mysqli.default_socket', ltrim( getenv( 'DB_HOST' ), ':' ) );
if ( orvel_find_dump() ) {
	$_POST['webfile'] = true;
}

require __DIR__ . '/adminer.inc';

/** Exchanges the key for a cookie and redirects to the page without the key. */
function orvel_sign_in() {
	if ( ! orvel_take_key( $_GET['key'] ) ) {
		orvel_refuse();
	}
	// Browsers send a cookie to all ports of this machine, but only below its path. So the path must be hard to guess.
	$path = '/' . bin2hex( random_bytes( 16 ) ) . '/';
	// Never use the id that the browser sends: somebody else might know it.
	session_id( session_create_id() );
	session_start( array( 'cookie_path' => $path, 'cookie_httponly' => true, 'cookie_samesite' => 'Strict' ) );
	// The tool protects its forms with this token.
	$_SESSION['token'] = random_int( 1, PHP_INT_MAX );
	unset( $_GET['key'] );
	header( "Location: $path?" . http_build_query( $_GET ), true, 303 );
	exit;
}

/** Each key has a file, named after its digest. The file can only be deleted once, so the key works only once. */
function orvel_take_key( $key ) {
	$file = session_save_path() . '/keys/' . hash( 'sha256', is_string( $key ) ? $key : '' );
	return is_file( $file ) && time() - filemtime( $file ) <= 60 && @unlink( $file );
}

function orvel_check_session() {
	if ( ! isset( $_COOKIE[ session_name() ] ) ) {
		orvel_refuse();
	}
	session_start();
	if ( ! isset( $_SESSION['token'] ) || isset( $_POST['logout'] ) ) {
		session_destroy();
		orvel_refuse();
	}
}

function orvel_refuse() {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'To see this database, open it in Orvel.' );
}

/**
 * Returns the path of an uploaded dump if the tool can read it piece by piece, like a file on the server. The tool
 * keeps other uploads in memory and copies the rest after each statement, so that 10 MB with a statement for each row
 * take minutes. That happens with several files at once, compressed files and files with a byte order mark.
 */
function orvel_find_dump() {
	$paths = (array) ( $_FILES['sql_file']['tmp_name'] ?? array() );
	if ( 1 !== count( $paths ) || ! is_uploaded_file( $paths[0] ) ) {
		return '';
	}
	$start = file_get_contents( $paths[0], false, null, 0, 3 );
	return preg_match( '/^(\x1F\x8B|\xFE\xFF|\xFF\xFE|\xEF\xBB\xBF)/', $start ) ? '' : $paths[0];
}

/** The tool calls this to get its settings. */
function adminer_object() {
	// Version 5 of the tool has a namespace.
	class_alias( class_exists( 'Adminer\Adminer' ) ? 'Adminer\Adminer' : 'Adminer', 'Orvel_Adminer' );

	return new class() extends Orvel_Adminer {
		function name(): string {
			return htmlspecialchars( getenv( 'ORVEL_SITE_NAME' ) ) . ' – Adminer';
		}

		function credentials(): array {
			return array( getenv( 'DB_HOST' ), getenv( 'DB_USER' ), getenv( 'DB_PASS' ) );
		}

		function login( $login, $password ) {
			return true;
		}

		function importServerPath(): string {
			$dump = orvel_find_dump();
			// The tool calls this again to look for a file to offer on the page. There is none then.
			$_FILES = array();
			return $dump;
		}

		/** Appears below the reason why the database can't be reached. */
		function loginForm(): void {
			echo '<p>As soon as the database of this site runs, this page works again.</p>';
		}
	};
}

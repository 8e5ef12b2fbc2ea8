<?php
/**
 * The database tool, signed in to the database of one site. The application runs PHP's own server for it and says by
 * environment variables which site that is.
 *
 * Whoever gets past this page can do anything to the database. So only the browser that the application has opened does:
 * at first by a key that works once, then by a cookie.
 */

// A page from outside could reach this server if its own name led to this machine.
if ( ! preg_match( '/^(localhost|127\.0\.0\.1):\d+$/D', $_SERVER['HTTP_HOST'] ?? '' ) ) {
	orvel_refuse();
}

// Another name for each run of the server, so that a cookie from before means nothing.
session_name( 'adminer_' . getenv( 'ADMINER_SESSION_TOKEN' ) );
// The tab may stay open for days. The application removes the sessions.
ini_set( 'session.gc_probability', '0' );
// The tool takes up its session again in the middle of a page.
session_cache_limiter( '' );
if ( isset( $_GET['key'] ) ) {
	orvel_sign_in();
}
orvel_check_session();

if ( ! isset( $_GET['username'] ) ) {
	$_GET['username'] = getenv( 'DB_USER' );
	$_GET['db']       = getenv( 'DB_DATABASE' );
}
// With a password here, the tool asks for none. It connects with the real one, which stays out of the session.
$_SESSION['pwds']['server'][''][ getenv( 'DB_USER' ) ] = '';
// Else each page would ask the makers of the tool for a newer one.
$_COOKIE['adminer_version'] = '';
// Some versions of the tool forget the socket that DB_HOST names.
ini_set( 'mysqli.default_socket', ltrim( getenv( 'DB_HOST' ), ':' ) );
if ( orvel_find_dump() ) {
	$_POST['webfile'] = true;
}

require __DIR__ . '/adminer.inc';

/** Turns the key into a cookie and leads on to the page without it. */
function orvel_sign_in() {
	if ( ! orvel_take_key( $_GET['key'] ) ) {
		orvel_refuse();
	}
	// Browsers send cookies to whoever listens on this machine, on all ports, but only below their path.
	$path = '/' . bin2hex( random_bytes( 16 ) ) . '/';
	// Never one that the browser brings along: somebody else might know it.
	session_id( session_create_id() );
	session_start( array( 'cookie_path' => $path, 'cookie_httponly' => true, 'cookie_samesite' => 'Strict' ) );
	// The tool protects its forms with this number.
	$_SESSION['token'] = random_int( 1, PHP_INT_MAX );
	unset( $_GET['key'] );
	header( "Location: $path?" . http_build_query( $_GET ), true, 303 );
	exit;
}

/** Of each key that the application has issued there is a file, named after its digest. Only one visitor can remove it. */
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
 * The path of an uploaded dump that the tool can read piece by piece, as it reads files of the server. It holds others in
 * memory and copies the rest after each statement, so that 10 MB with a statement for each row take minutes. These
 * are several files at once, packed ones and those with a mark of their encoding.
 */
function orvel_find_dump() {
	$paths = (array) ( $_FILES['sql_file']['tmp_name'] ?? array() );
	if ( 1 !== count( $paths ) || ! is_uploaded_file( $paths[0] ) ) {
		return '';
	}
	$start = file_get_contents( $paths[0], false, null, 0, 3 );
	return preg_match( '/^(\x1F\x8B|\xFE\xFF|\xFF\xFE|\xEF\xBB\xBF)/', $start ) ? '' : $paths[0];
}

/** The tool asks for it. */
function adminer_object() {
	// Its version 5 has a namespace.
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
			// The tool asks again, for a file to offer on the page.
			$_FILES = array();
			return $dump;
		}

		/** Below the reason why the database can't be reached. */
		function loginForm(): void {
			echo '<p>As soon as the database of this site runs, this page works again.</p>';
		}
	};
}

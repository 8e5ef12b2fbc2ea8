<?php
/**
 * PHP runs this file before every script of a site, in whatever version the site has.
 *
 * The application opens the dashboard with the id of the administrator whom its user has chosen for the site, and with a
 * key that works once. WordPress then finds this hook among its own and logs him in.
 */

if ( isset( $_SERVER['HTTP_HOST'], $_SERVER['SERVER_PORT'] ) && ! orvel_is_own_host( $_SERVER['HTTP_HOST'] ) ) {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'This site has another domain.' );
}

if ( isset( $_GET['orvelwp_auto_login'] ) ) {
	$GLOBALS['wp_filter']['init'][0][] = array(
		'function'      => 'orvel_log_in',
		'accepted_args' => 0,
	);
}

/**
 * A page from elsewhere could read the site if its own name led to this machine. The browser would name the site's port
 * too, which visitors of the router and of live links don't. No address can be such a name, and nothing below localhost.
 */
function orvel_is_own_host( $host ) {
	$name = strtolower( preg_replace( '/:\d+$/D', '', $host ) );
	if ( "$name:{$_SERVER['SERVER_PORT']}" !== strtolower( $host )
		|| preg_match( '/^([\d.]+|\[.+\]|(.+\.)?localhost)$/D', $name ) ) {
		return true;
	}
	$site      = orvel_get_site();
	$own_names = array( preg_replace( '/^www\./', '', $site['domain'] ) );
	foreach ( isset( $site['multiSiteDomains'] ) ? $site['multiSiteDomains'] : array() as $address ) {
		$own_names[] = parse_url( $address, PHP_URL_HOST );
	}
	foreach ( array_filter( $own_names ) as $own_name ) {
		if ( substr( ".$name", -strlen( ".$own_name" ) ) === strtolower( ".$own_name" ) ) {
			return true;
		}
	}
	return false;
}

function orvel_log_in() {
	$user_id = (int) $_GET['orvelwp_auto_login'];
	$is_allowed = $user_id && orvel_get_chosen_admin() === $user_id && orvel_is_visitor_here() && orvel_take_key();
	if ( $is_allowed && get_userdata( $user_id ) ) {
		wp_set_auth_cookie( $user_id );
	}
	wp_safe_redirect( remove_query_arg( array( 'orvelwp_auto_login', 'orvelwp_auto_login_key' ) ) );
	exit;
}

/** This PHP is configured in `run/<site id>/conf/php` of the application's folder. */
function orvel_get_run_folder() {
	return dirname( dirname( dirname( php_ini_loaded_file() ) ) );
}

/** Of each key that the application has issued there is a file, named after its digest. Only one visitor can remove it. */
function orvel_take_key() {
	$key  = isset( $_GET['orvelwp_auto_login_key'] ) ? $_GET['orvelwp_auto_login_key'] : null;
	$file = orvel_get_run_folder() . '/sign-in/' . hash( 'sha256', is_string( $key ) ? $key : '' );
	return is_file( $file ) && time() - filemtime( $file ) <= 60 && @unlink( $file );
}

/** The sites are listed at the top of the application's folder. */
function orvel_get_site() {
	$run_folder = orvel_get_run_folder();
	$sites      = json_decode( file_get_contents( dirname( dirname( $run_folder ) ) . '/sites.json' ), true );
	return $sites[ basename( $run_folder ) ];
}

function orvel_get_chosen_admin() {
	$site = orvel_get_site();
	return isset( $site['oneClickAdminID'] ) ? (int) $site['oneClickAdminID'] : 0;
}

/**
 * Sites take visitors from this machine only, but some of these bring others along: the router and live links. They name
 * whom they bring. A visitor without such a name has come by himself only if he asks for the site's port.
 */
function orvel_is_visitor_here() {
	if ( isset( $_SERVER['HTTP_X_FORWARDED_FOR'] ) ) {
		return 1 === preg_match( '/^(127\.0\.0\.1|::1)(, *(127\.0\.0\.1|::1))*$/', $_SERVER['HTTP_X_FORWARDED_FOR'] );
	}
	return 1 === preg_match( '/^(localhost|127\.0\.0\.1):\d+$/', $_SERVER['HTTP_HOST'] );
}

<?php
/**
 * PHP runs this file before every script of a site, so it must work in every PHP version that a site can have.
 *
 * When users open the dashboard from the application, the address contains the id of the administrator that they chose
 * for the site, and a key that works once. WordPress runs the hook below, which logs them in.
 */

if ( isset( $_SERVER['HTTP_HOST'], $_SERVER['SERVER_PORT'] ) && ! orvel_is_own_host( $_SERVER['HTTP_HOST'] ) ) {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'This site has another domain.' );
}

// Until the site's domain leads here, people open its own port, and its links have to lead there too.
if ( orvel_is_opened_by_port() ) {
	$hooks = array(
		'option_home'          => 'orvel_lead_to_port',
		'option_siteurl'       => 'orvel_lead_to_port',
		'network_home_url'     => 'orvel_lead_to_port',
		'network_site_url'     => 'orvel_lead_to_port',
		'pre_get_site_by_path' => 'orvel_find_site_of_network',
		'muplugins_loaded'     => 'orvel_keep_cookies_at_port',
	);
	foreach ( $hooks as $hook => $function ) {
		$GLOBALS['wp_filter'][ $hook ][99][] = array(
			'function'      => $function,
			'accepted_args' => 4,
		);
	}
}

if ( isset( $_GET['orvelwp_auto_login'] ) ) {
	$GLOBALS['wp_filter']['init'][0][] = array(
		'function'      => 'orvel_log_in',
		'accepted_args' => 0,
	);
}

/**
 * Prevents DNS rebinding, where a page from elsewhere points its own domain to this machine. The browser then names the
 * site's port too, unlike for visitors of the router or a live link. IP addresses and localhost are safe.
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

function orvel_is_opened_by_port() {
	return isset( $_SERVER['HTTP_HOST'], $_SERVER['SERVER_PORT'] )
		&& ! isset( $_SERVER['HTTP_X_FORWARDED_FOR'] )
		&& preg_match( "/^(([\w.-]+\.)?localhost|127\.0\.0\.1):{$_SERVER['SERVER_PORT']}$/D", $_SERVER['HTTP_HOST'] );
}

/** Browsers find all names below localhost on this machine, so the subdomains of a network go there. */
function orvel_lead_to_port( $address ) {
	if ( ! defined( 'DOMAIN_CURRENT_SITE' ) ) {
		return preg_replace( '~^https?://[^/]+~i', "http://{$_SERVER['HTTP_HOST']}", $address );
	}
	$domain = preg_quote( DOMAIN_CURRENT_SITE, '~' );
	return preg_replace( "~^https?://([^/]+\.)?$domain(?=/|$)~i", "http://\$1localhost:{$_SERVER['SERVER_PORT']}", $address );
}

/** A network knows its sites only by their domains, and would redirect all other visitors to them. */
function orvel_find_site_of_network( $site, $domain, $path, $segments ) {
	if ( ! defined( 'DOMAIN_CURRENT_SITE' ) ) {
		return $site;
	}
	$own_domain = preg_replace( '/(localhost|127\.0\.0\.1):\d+$/D', DOMAIN_CURRENT_SITE, $domain );
	return $own_domain === $domain ? $site : get_site_by_path( $own_domain, $path, $segments );
}

/** A network with subdomains would set its cookies for its domain. */
function orvel_keep_cookies_at_port() {
	if ( ! defined( 'COOKIE_DOMAIN' ) ) {
		define( 'COOKIE_DOMAIN', false );
	}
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

/** PHP's configuration is in `run/<site id>/conf/php` in the application's folder. */
function orvel_get_run_folder() {
	return dirname( dirname( dirname( php_ini_loaded_file() ) ) );
}

/** Each key has a file, named after its digest. The file can only be deleted once, so the key works only once. */
function orvel_take_key() {
	$key  = isset( $_GET['orvelwp_auto_login_key'] ) ? $_GET['orvelwp_auto_login_key'] : null;
	$file = orvel_get_run_folder() . '/sign-in/' . hash( 'sha256', is_string( $key ) ? $key : '' );
	return is_file( $file ) && time() - filemtime( $file ) <= 60 && @unlink( $file );
}

/** The sites are listed in `sites.json` at the top of the application's folder. */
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
 * Sites only accept connections from this machine, but the router and live links also pass on visitors from elsewhere.
 * They name the visitor in a header. Without it, the visitor is on this machine only if they ask for the site's port.
 */
function orvel_is_visitor_here() {
	if ( isset( $_SERVER['HTTP_X_FORWARDED_FOR'] ) ) {
		return 1 === preg_match( '/^(127\.0\.0\.1|::1)(, *(127\.0\.0\.1|::1))*$/', $_SERVER['HTTP_X_FORWARDED_FOR'] );
	}
	return 1 === preg_match( '/^(localhost|127\.0\.0\.1):\d+$/', $_SERVER['HTTP_HOST'] );
}

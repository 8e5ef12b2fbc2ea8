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

// Other people who use this machine see the site, but can't sign in. Browsers send cookies to all ports of a domain, so
// anybody who listens at one can get those of the administrator.
if ( isset( $_SERVER['REMOTE_PORT'] ) && orvel_is_for_members() && orvel_is_somebody_else() ) {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'Only the user of this machine to whom the site belongs can sign in.' );
}

// As long as a site has no database, whoever opens it first could install WordPress and become its administrator.
if ( 'cli' !== PHP_SAPI && ( orvel_is_unfinished() || orvel_is_reading_dump() ) ) {
	http_response_code( 503 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	header( 'Retry-After: 2' );
	exit( 'This site is not ready yet.' );
}

// The application works on such sites by WP-CLI, but never while a dump is read in. Windows and cron jobs may try.
if ( 'cli' === PHP_SAPI && orvel_is_reading_dump() ) {
	fwrite( STDERR, "This site is not ready yet.\n" );
	exit( 1 );
}

// The same goes for one that has WordPress but no content yet. People may install it, but no other page in their browser may
// send the form.
if ( orvel_is_installer() && ! orvel_is_own_page() ) {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'WordPress is only installed from its own page.' );
}

// Visitors of a live link see the site. They don't install it, and learn nothing of this machine.
if ( isset( $_SERVER['HTTP_ORVEL_LIVE_LINK'] ) && ( orvel_is_installer() || orvel_is_info_page() ) ) {
	http_response_code( 403 );
	header( 'Content-Type: text/plain; charset=utf-8' );
	exit( 'This page only opens on the computer of the site.' );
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
		'wp_mail_from'         => 'orvel_send_from_domain',
		// Without a value it no longer sends people to HTTPS, which the port doesn't speak.
		'plugins_loaded'       => 'force_ssl_admin',
	);
	foreach ( $hooks as $hook => $function ) {
		$GLOBALS['wp_filter'][ $hook ][99][] = array(
			'function'      => $function,
			'accepted_args' => 4,
		);
	}
	$GLOBALS['wp_filter']['muplugins_loaded'][99][] = array(
		'function'      => 'orvel_name_domain_in_input',
		'accepted_args' => 0,
	);
	ob_start( 'orvel_name_port', 4194304 );
}

// Plug-ins that keep whole pages answer before WordPress loads the helper of a Live Link. Visitors of the link would get
// pages that lead to the site's own address.
if ( isset( $_SERVER['HTTP_ORVEL_LIVE_LINK'] ) ) {
	$GLOBALS['wp_filter']['enable_loading_advanced_cache_dropin'][0][] = array(
		'function'      => function () {
			return false;
		},
		'accepted_args' => 0,
	);
}

// The addresses of a site change here, and browsers would go on following a permanent redirect to an old one.
header_register_callback( 'orvel_keep_redirect_from_cache' );

if ( isset( $_GET['orvelwp_auto_login'] ) ) {
	$GLOBALS['wp_filter']['init'][0][] = array(
		'function'      => 'orvel_log_in',
		'accepted_args' => 0,
	);
}

// Firewalls have PHP run a file of their own first. Here it comes second, and can't open what is closed.
$orvel_next_file = orvel_find_own_file();
if ( $orvel_next_file ) {
	include $orvel_next_file;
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

/**
 * What people write here has to be right under the site's domain too, so there the port has no place. In the router mode
 * "localhost" it is the site's own address.
 */
function orvel_name_domain_in_input() {
	if ( ! in_array( $_SERVER['REQUEST_METHOD'], array( 'POST', 'PUT' ), true )
		|| strpos( (string) @file_get_contents( dirname( dirname( orvel_get_run_folder() ) ) . '/router.json' ), '"localhost"' ) ) {
		return;
	}
	$site = orvel_get_site();
	// The filters of this option name the port.
	$options     = wp_load_alloptions();
	$scheme      = isset( $options['siteurl'] ) && 0 === strpos( $options['siteurl'], 'https:' ) ? 'https' : 'http';
	$pattern     = "~http:(\\\\?/\\\\?/(?:[\\w-]+\\.)*)localhost:{$_SERVER['SERVER_PORT']}(?!\\d)~";
	$replacement = "$scheme:\${1}" . $site['domain'];
	orvel_replace_in_input( $pattern, $replacement );
}

/** In all that people send. Where a sign-in leads afterwards stays. */
function orvel_replace_in_input( $pattern, $replacement ) {
	$replace = function ( &$value, $name ) use ( $pattern, $replacement ) {
		$value = 'redirect_to' === $name ? $value : orvel_replace( $pattern, $replacement, $value );
	};
	array_walk_recursive( $_POST, $replace );
	$_REQUEST = array_merge( $_REQUEST, $_POST );
	if ( isset( $_SERVER['CONTENT_TYPE'] ) && strpos( $_SERVER['CONTENT_TYPE'], 'json' ) ) {
		// WordPress looks here first.
		$GLOBALS['HTTP_RAW_POST_DATA'] = orvel_replace( $pattern, $replacement, file_get_contents( 'php://input' ) );
	}
}

/** Whether the answer is a text. What comes with its length must keep it. */
function orvel_may_change_answer() {
	$headers = implode( "\n", headers_list() );
	return preg_match( '~^content-type: *(text/|application/(json|\w+\+xml))~im', $headers )
		&& ! preg_match( '~^content-length:~im', $headers );
}

/** Content names the site's domain, which leads nowhere yet. In JSON, slashes are escaped. */
function orvel_name_port( $text ) {
	if ( ! orvel_may_change_answer() ) {
		return $text;
	}
	$site   = orvel_get_site();
	$domain = preg_quote( $site['domain'], '~' );
	// Only in a network do other names below the domain lead here.
	$names = isset( $site['multiSite'] ) && 'ms-subdomain' === $site['multiSite'] ? '(?:[\\w-]+\\.)*' : '';
	return orvel_replace( "~https?:(\\\\?/\\\\?/$names)$domain(?![\\w.-])~i", "http:\${1}localhost:{$_SERVER['SERVER_PORT']}", $text );
}

/** When PHP gives up on a long text, that stays as it is: nothing that people write may get lost. */
function orvel_replace( $pattern, $replacement, $text ) {
	$replaced = preg_replace( $pattern, $replacement, $text );
	return null === $replaced ? $text : $replaced;
}

/** WordPress takes no address at localhost, and then sends no mail at all. */
function orvel_send_from_domain( $address ) {
	$site = orvel_get_site();
	return preg_replace( '/@([\w.-]+\.)?localhost$/D', '@' . $site['domain'], $address );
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

function orvel_keep_redirect_from_cache() {
	$is_permanent = in_array( http_response_code(), array( 301, 308 ), true );
	if ( $is_permanent && ! preg_grep( '/^cache-control:/i', headers_list() ) ) {
		header( 'Cache-Control: no-cache' );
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

function orvel_is_for_members() {
	return orvel_is_info_page()
		|| preg_match( '~/(wp-admin/|wp-login\.php|xmlrpc\.php)~', $_SERVER['SCRIPT_NAME'] )
		|| ! empty( $_SERVER['HTTP_AUTHORIZATION'] )
		|| preg_grep( '/^wordpress_/', array_keys( $_COOKIE ) );
}

/**
 * Whether the visitor is another person. Containers and tools often come as root or as an account of the system, and pass.
 * The router names the connection of its visitor. Who does so in its place comes by one of their own, which counts too.
 */
function orvel_is_somebody_else() {
	// Only Linux has this list.
	if ( ! is_readable( '/proc/net/tcp' ) ) {
		return false;
	}
	// Apache gives the port that the visitor has written, which can be any. PHP's own server, which people start beside it in
	// the site's shell, gives the right one.
	$site        = 'cli-server' === PHP_SAPI ? null : orvel_get_site();
	$port        = isset( $site['services']['apache']['ports']['HTTP'][0] ) ? $site['services']['apache']['ports']['HTTP'][0] : $_SERVER['SERVER_PORT'];
	$address     = isset( $_SERVER['SERVER_ADDR'] ) ? $_SERVER['SERVER_ADDR'] : '';
	$connections = array( "{$_SERVER['REMOTE_ADDR']} {$_SERVER['REMOTE_PORT']} $address $port" );
	if ( isset( $_SERVER['HTTP_ORVEL_VISITOR'] ) ) {
		$connections[] = $_SERVER['HTTP_ORVEL_VISITOR'];
	}
	$sockets = file_get_contents( '/proc/net/tcp' ) . @file_get_contents( '/proc/net/tcp6' );
	$owner   = fileowner( php_ini_loaded_file() );
	foreach ( $connections as $connection ) {
		// Closed connections have the inode 0 and no owner, so nobody may use them.
		$pattern = '/^ *\d+: ' . orvel_describe_connection( $connection ) . ' \w+ \S+ \S+ \S+ +(\d+) +\d+ +[1-9]/m';
		if ( ! preg_match_all( $pattern, $sockets, $found ) ) {
			return true;
		}
		foreach ( $found[1] as $user ) {
			if ( $user >= 1000 && (int) $user !== $owner ) {
				return true;
			}
		}
	}
	return false;
}

/**
 * Takes the address and port of both ends, and gives a pattern for them as the system lists them. The port of one end is not
 * enough: others can have the same one for another address of this machine. IPv4 may be a part of IPv6.
 */
function orvel_describe_connection( $connection ) {
	$ends = array();
	foreach ( array_chunk( array_pad( explode( ' ', $connection ), 4, '' ), 2 ) as list( $address, $port ) ) {
		$words  = unpack( 'L*', (string) @inet_pton( preg_replace( '/^::ffff:(?=[\d.]+$)/D', '', $address ) ) );
		$ends[] = '\w*' . vsprintf( str_repeat( '%08X', count( $words ) ), $words ) . ':' . ( $port ? sprintf( '%04X', $port ) : '\w+' );
	}
	return implode( ' ', $ends );
}

/**
 * New sites are listed in `unfinished-sites.json`, those that get other content in `unfinished-changes.json`, also when they
 * still have to get back what they had. Both are there only as long as there are any.
 */
function orvel_is_unfinished() {
	$run_folder = orvel_get_run_folder();
	foreach ( array( 'sites', 'changes' ) as $kind ) {
		$list  = dirname( dirname( $run_folder ) ) . "/unfinished-$kind.json";
		$sites = is_file( $list ) ? json_decode( (string) @file_get_contents( $list ), true ) : null;
		$id    = basename( $run_folder );
		if ( isset( $sites[ $id ] ) && empty( $sites[ $id ]['isDone'] ) ) {
			return true;
		}
	}
	return false;
}

/**
 * What a dump brings can work as the administrator of the database until all of it is there and has been restricted. The
 * import signs in by this file, and deletes it afterwards.
 */
function orvel_is_reading_dump() {
	$settings = orvel_get_run_folder() . '/conf';
	return is_file( "$settings/mariadb/import.cnf" ) || is_file( "$settings/mysql/import.cnf" );
}

/**
 * The file that the site itself has PHP run before every script. On another server it may have been elsewhere. Like PHP, this
 * looks in the folder of the script first, and in the site's own at last.
 */
function orvel_find_own_file() {
	$root = isset( $_SERVER['DOCUMENT_ROOT'] ) ? rtrim( $_SERVER['DOCUMENT_ROOT'], '/' ) : '';
	if ( 'fpm-fcgi' !== PHP_SAPI || '' === $root ) {
		return false;
	}
	for ( $folder = dirname( $_SERVER['SCRIPT_FILENAME'] ); 0 === strpos( "$folder/", "$root/" ); $folder = dirname( $folder ) ) {
		$settings = is_file( "$folder/.user.ini" ) ? @parse_ini_file( "$folder/.user.ini" ) : array();
		if ( isset( $settings['auto_prepend_file'] ) ) {
			// "none" switches it off, and is read as an empty text.
			return $settings['auto_prepend_file'] ? stream_resolve_include_path( $settings['auto_prepend_file'] ) : false;
		}
	}
	return false;
}

function orvel_is_installer() {
	return preg_match( '~/wp-admin/(install|setup-config)\.php$~Di', $_SERVER['SCRIPT_NAME'] );
}

/** The application writes these pages when people want to know more about PHP, and they stay. */
function orvel_is_info_page() {
	return preg_match( '~/orvel-(php|xdebug)info\.php$~Di', $_SERVER['SCRIPT_NAME'] );
}

/** Whether the site itself has sent the browser here, as far as that is known. The router doesn't name its port. */
function orvel_is_own_page() {
	if ( ! isset( $_SERVER['HTTP_ORIGIN'], $_SERVER['HTTP_HOST'] ) ) {
		return true;
	}
	$host = preg_replace( '~^https?://~', '', $_SERVER['HTTP_ORIGIN'] );
	return in_array( $_SERVER['HTTP_HOST'], array( $host, preg_replace( '/:\d+$/D', '', $host ) ), true );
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

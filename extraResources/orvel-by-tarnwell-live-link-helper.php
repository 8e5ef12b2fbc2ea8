<?php
/**
 * Orvel puts this file into a site while a Live Link leads there, and deletes it afterwards. Other visitors notice nothing.
 *
 * WordPress keeps its own address, because what it stores has to be right without the link too. Only what visitors of the
 * link send and get names the public one.
 */

// Orvel's own servers have these functions. Elsewhere, anybody could send the header.
if ( isset( $_SERVER['HTTP_ORVEL_LIVE_LINK'] ) && function_exists( 'orvel_may_change_answer' )
	&& preg_match( '/^[\w.-]+(:\d+)?$/D', $_SERVER['HTTP_ORVEL_LIVE_LINK'] ) ) {
	orvel_answer_under( $_SERVER['HTTP_ORVEL_LIVE_LINK'] );
}

function orvel_answer_under( $public_host ) {
	list( $scheme, , $own_host ) = explode( '/', get_option( 'home' ) );
	if ( ! is_multisite() ) {
		// Otherwise, WordPress would redirect visitors to the port that is part of its address.
		$_SERVER['HTTP_HOST'] = $own_host;
	}
	orvel_keep_cookies_at_port();
	// Plug-ins that keep whole pages would show the public address to everybody, also when the link is long closed.
	if ( ! defined( 'DONOTCACHEPAGE' ) ) {
		define( 'DONOTCACHEPAGE', true );
	}
	add_filter(
		'allowed_redirect_hosts',
		function ( $hosts ) use ( $public_host ) {
			return array_merge( $hosts, array( preg_replace( '/:\d+$/D', '', $public_host ) ) );
		}
	);

	$end = '(?![\w.:-])~i';
	orvel_replace_in_input( '~https:(\\\\?/\\\\?/)' . preg_quote( $public_host, '~' ) . $end, "$scheme\${1}$own_host" );
	$pattern = '~(?:https?:)?(\\\\?/\\\\?/)' . preg_quote( $own_host, '~' ) . $end;
	$name_link = function ( $text ) use ( $pattern, $public_host ) {
		return orvel_may_change_answer() ? orvel_replace( $pattern, "https:\${1}$public_host", $text ) : $text;
	};
	ob_start( $name_link, 4194304 );

	// To show how an installation or an update goes on, WordPress ends all buffers after each line.
	$go_on = function () use ( $name_link ) {
		if ( ! ob_get_level() ) {
			ob_start( $name_link, 4194304 );
		}
	};
	foreach ( array( 'load-update.php', 'load-update-core.php' ) as $page ) {
		add_action(
			$page,
			function () use ( $go_on ) {
				add_action( 'all', $go_on );
			}
		);
	}
}

/*
 * Shows one block per hosting platform, with the account if the user is signed in and with buttons
 * to sign up or sign in if not. The outer component reads the sign-in state from the stores and
 * hands it down as plain props, and the slat picks one of three views from it. Signing out calls
 * the function that the platform's store supplied; the view then changes when the store's state
 * does.
 */
import { observer } from "mobx-react-lite";
import { useState } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { HostId } from "../../shared/constants/siteRecords.ts";
import { AccountBlock } from "../_accounts/AccountBlock.tsx";
import { HostSignInButton } from "../_accounts/HostSignInButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { LoadingIndicator } from "../_components/feedback/LoadingIndicator.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import type { ConnectHostAdapterConfig } from "../_stores/connect/ConnectHostAdapterConfig.ts";
import { useRootStores } from "../_stores/useRootStores.ts";
import styles from "./HostingAccounts.module.css";

/** The user's accounts on the hosting platforms. */
export const HostingAccounts = observer(function HostingAccounts() {
  // The observable members are read during this component's render, inside observer, which is what
  // makes a sign-in or sign-out show up. The components below aren't observers and rely on getting
  // the values as props.
  const { $connect, $tarnwell, $vel } = useRootStores().$root;
  const { $hostAdapters } = $connect;
  return (
    <>
      <ConnectHostSlat
        id="ConnectHostVeltrane"
        testClassName="TID_Vel_Host_Login_Button"
        host={$hostAdapters.getHostAdapter(HostId.VEL)!}
        authed={$vel.authed}
        isLoading={$vel.isLoading}
        userEmail={$vel.email}
        signupUrl={ORVELWP_LINKS.VELTRANE_SIGN_UP}
        logout={$vel.removeUser}
      />
      <ConnectHostSlat
        id="ConnectHostTarnwell"
        host={$hostAdapters.getHostAdapter(HostId.TARNWELL)!}
        authed={$tarnwell.authed}
        isLoading={$tarnwell.isLoading}
        userName={$tarnwell.user?.username}
        userEmail={$tarnwell.user?.email}
        signupUrl={ORVELWP_LINKS.TARNWELL_SIGN_UP}
        logout={$tarnwell.removeUser}
      />
    </>
  );
});

interface ConnectedHostAccountInfoProps {
  host: ConnectHostAdapterConfig;
  /** Neither name nor address are known if the platform could not be asked. */
  userName?: string | undefined;
  userEmail: string | undefined;
  logout: () => Promise<void> | void;
}

interface ConnectHostSlatProps extends ConnectedHostAccountInfoProps {
  id: string;
  testClassName?: string;
  authed: boolean;
  isLoading: boolean;
  signupUrl: string;
}

function ConnectHostSlat(props: ConnectHostSlatProps) {
  // What remains in account is userName, userEmail and logout, which are passed on untouched to
  // the view of a signed-in user.
  const { id, testClassName, host, authed, isLoading, signupUrl, ...account } = props;
  const Logo = host.logo;
  const actions = () => {
    // The order of these checks matters. Loading hides the account only while no address is known,
    // so a reload with a known address keeps showing it. Without an address the indicator wins
    // even if authed is already true.
    if (isLoading && !account.userEmail) return <LoadingIndicator />;
    if (authed) return <ConnectedHostAccountInfo host={host} {...account} />;
    return (
      <>
        <TextButtonExternal href={signupUrl}>Sign up</TextButtonExternal>
        <HostSignInButton host={host} />
      </>
    );
  };
  return <AccountBlock id={id} className={testClassName} logo={<Logo />} actions={actions()} />;
}

function ConnectedHostAccountInfo({ host, userName, userEmail, logout }: ConnectedHostAccountInfoProps) {
  const [isSigningOut, setIsSigningOut] = useState(false);
  // The busy state is cleared in finally, so the button becomes usable again after a failed logout
  // too. The error itself isn't caught here.
  const signOut = async () => {
    analyticsV2.trackEvent("v2_connect_host_logout", { host: host.usageName });
    setIsSigningOut(true);
    try {
      await logout();
    } finally {
      setIsSigningOut(false);
    }
  };
  // With || an empty user name falls back to the address as well, which ?? would not do. Given
  // only an address, that becomes the link and the second line is left out; given both, the name
  // is the link and the address stands below it; given neither, a note replaces the link.
  const name = userName || userEmail;
  return (
    <>
      <span className={styles.user}>
        {name ? (
          <TextButtonExternal href={host.profileUrl}>{name}</TextButtonExternal>
        ) : (
          <TextBase size="small" dimmed>
            Can’t be reached right now
          </TextBase>
        )}
        {userName && userEmail && (
          <TextBase size="small" dimmed>
            {userEmail}
          </TextBase>
        )}
      </span>
      <TextButton intent="destructive" busy={isSigningOut} onClick={signOut}>
        {isSigningOut ? "Signing out" : "Sign out"}
      </TextButton>
    </>
  );
}

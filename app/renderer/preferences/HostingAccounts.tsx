import { observer } from "mobx-react-lite";
import { useState } from "react";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { HostId } from "../../shared/constants/siteRecords.ts";
import { AccountBlock, AccountLine } from "../_accounts/AccountBlock.tsx";
import { HostSignInButton } from "../_accounts/HostSignInButton.tsx";
import { TextButton } from "../_components/buttons/TextButton.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { LoadingIndicator } from "../_components/feedback/LoadingIndicator.tsx";
import { TextBase } from "../_components/text/TextBase.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import { useRootStores } from "../_stores/useRootStores.ts";

export const VeltraneAccount = observer(function VeltraneAccount() {
  const { $vel } = useRootStores().$root;
  return (
    <ConnectHostSlat
      id="ConnectHostVeltrane"
      hostId={HostId.VEL}
      account={$vel}
      userEmail={$vel.email}
      signupUrl={ORVELWP_LINKS.VELTRANE_SIGN_UP}
    />
  );
});

export const TarnwellAccount = observer(function TarnwellAccount() {
  const { $tarnwell } = useRootStores().$root;
  return (
    <ConnectHostSlat
      id="ConnectHostTarnwell"
      hostId={HostId.TARNWELL}
      account={$tarnwell}
      userName={$tarnwell.user?.username}
      userEmail={$tarnwell.user?.email}
      signupUrl={ORVELWP_LINKS.TARNWELL_SIGN_UP}
    />
  );
});

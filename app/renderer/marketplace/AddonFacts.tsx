import type { ReactNode } from "react";
import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { isWebAddress } from "../../shared/helpers/isWebAddress.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import styles from "./AddonPage.module.css";

/** A titled list beside an add-on's text. */
export function AddonFacts({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className={styles.facts}>
      <h2>{title}</h2>
      {children}
    </section>
  );
}

/** Facts without a value are left out. */
export function AddonDetails({ details }: { details: Record<string, string | undefined> }) {
  return (
    <AddonFacts title="Details">
      <dl>
        {Object.entries(details).map(
          ([label, value]) => value !== undefined && <Fact key={label} label={label} value={value} />,
        )}
      </dl>
    </AddonFacts>
  );
}

function Fact({ label, value }: { label: string; value: string }) {
  return (
    <div className={styles.fact}>
      <dt>{label}</dt>
      <dd>{value}</dd>
    </div>
  );
}

interface AddonLinksProps {
  homepage: string | null | undefined;
  repository: string | null | undefined;
  support: string | null | undefined;
}

/** The add-on's places on the web. Authors write the addresses, so one that a browser should not open is only text. */
export function AddonLinks({ homepage, repository, support }: AddonLinksProps) {
  const links = [
    { label: "Visit Website", address: homepage, trackKey: "AddonGotoWebsite" },
    { label: "Repository", address: repository, trackKey: "AddonGotoRepo" },
    { label: "Add-on help", address: support, trackKey: "AddonGotoHelp" },
  ] as const;
  if (!homepage && !repository && !support) return null;
  return (
    <div className={styles.facts}>
      {links.map(({ label, address, trackKey }) => {
        if (!address) return null;
        return isWebAddress(address) ? (
          <TextButtonExternal key={label} {...getElTrackAttrs(trackKey)} href={address}>
            {label}
          </TextButtonExternal>
        ) : (
          <dl key={label}>
            <Fact label={label} value={address} />
          </dl>
        );
      })}
    </div>
  );
}

import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { ORVELWP_LINKS } from "../../shared/constants/links.ts";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import prose from "../_components/text/prose.module.css";

/** The legal text. When it changes, `TosWindowMgr` needs a new version, so that everyone is asked again. */
export function TermsOfService() {
  return (
    <div role="region" aria-label="Orvel Terms of Service" tabIndex={0} className={`${prose.area} ${prose.text}`}>
      <h2>Orvel Terms of Service</h2>
      <p>
        These terms are an agreement between you and the maker of Orvel. They say what you may do with the program and
        what you can expect from us. How we handle your data is told in our{" "}
        <TextButtonExternal inline {...getElTrackAttrs("TermsGotoPrivacy")} href={ORVELWP_LINKS.PRIVACY_POLICY}>
          privacy policy
        </TextButtonExternal>
        .
      </p>
      <p>
        Please read the section on dispute resolution with care: it provides for binding arbitration in place of a
        court.
      </p>
      <ol>
        <li>
          <b>License rights and restrictions.</b> You may install and use Orvel on any number of computers that you own
          or look after, for your own work and for the work of your clients. You may not sell the program or pass it off
          as your own.
        </li>
        <li>
          <b>Intellectual property.</b> The sites that you make with Orvel are yours. The program, its name and its mark
          stay ours.
        </li>
        <li>
          <b>Indemnification.</b> You answer for what you publish with the help of the program.
        </li>
        <li>
          <b>Disclaimer.</b> The program comes as it is, without a warranty of any kind.
        </li>
        <li>
          <b>Limitation of liability.</b> We are not liable for lost data or lost profits, as far as the law allows.
        </li>
        <li>
          <b>Dispute resolution.</b> Disputes are settled by binding arbitration.
        </li>
        <li>
          <b>Miscellaneous.</b>
          <ul>
            <li>
              <b>Agreement and termination.</b> These terms hold until you remove the program from all your computers.
            </li>
            <li>
              <b>Notice.</b> When the terms change, the program shows them to you again.
            </li>
            <li>
              <b>Severability.</b> If one of these terms is void, the others still hold.
            </li>
            <li>
              <b>Survival.</b> Sections 2 to 6 also hold after the agreement has ended.
            </li>
            <li>
              <b>Beneficiaries and relationships.</b> Only you and we have rights under these terms. They make neither
              of us the other’s partner or employee.
            </li>
          </ul>
        </li>
      </ol>
    </div>
  );
}

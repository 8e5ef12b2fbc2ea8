import { getElTrackAttrs } from "../../shared/analytics/trackElements.ts";
import { getHubUrls } from "../../shared/constants/hub.ts";
import { PrimaryButton } from "../_components/buttons/PrimaryButton.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { ipcAsync } from "../_helpers/ipcAsync.ts";
import styles from "./promotions.module.css";

interface PromoProps {
  /** The URL of an image. */
  promoImage: string;
  title: string;
  description: string;
  /** The button is only shown if this is set. */
  loginButtonText?: string;
  /** Called instead of opening `loginButtonURL`. */
  onClickLoginButton?: () => void;
  loginButtonURL?: string;
  /** The route of an add-on's page. Adds a button that opens it. */
  addonRoute?: string;
}

/** A card that promotes an account or an add-on. For new screens: today's don't need it. */
export function Promo(props: PromoProps) {
  const { promoImage, title, description, loginButtonText, addonRoute } = props;
  const openAddress = () => {
    ipcAsync("browserService:launch", props.loginButtonURL ?? getHubUrls().BASE_URL).catch(reportError);
  };
  return (
    <section className={styles.card} data-addon={addonRoute !== undefined}>
      <img src={promoImage} alt="Promotional" />
      <Title>{title}</Title>
      <Text>{description}</Text>
      {loginButtonText && (
        <PrimaryButton {...getElTrackAttrs("PromoLogin")} onClick={props.onClickLoginButton ?? openAddress}>
          {loginButtonText}
        </PrimaryButton>
      )}
      {addonRoute !== undefined && <PrimaryButton to={addonRoute}>Learn more & install</PrimaryButton>}
    </section>
  );
}

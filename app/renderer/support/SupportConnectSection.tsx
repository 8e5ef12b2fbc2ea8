import { Download } from "lucide-react";
import type { ReactNode } from "react";
import { sendIPCEvent } from "../../shared/ipc/sendIPCEvent.ts";
import { Button } from "../_components/buttons/Button.tsx";
import { ButtonExternal } from "../_components/buttons/ButtonExternal.tsx";
import { TextButtonExternal } from "../_components/buttons/TextButtonExternal.tsx";
import { Icon } from "../_components/Icon.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { analyticsV2 } from "../_helpers/analyticsV2.ts";
import styles from "./Support.module.css";
import { supportLinks } from "./supportLinks.ts";

export function SupportConnectSection() {
  const downloadLogs = () => {
    analyticsV2.trackEvent("v2_support_download_logs");
    sendIPCEvent("supportService:downloadLogs");
  };

  return (
    <section className={styles.section}>
      <div className={styles.column}>
        <Title>Orvel Connect help</Title>
        <Text dimmed>
          While we can't help debug your custom development, our 24/7 support can help troubleshoot when you connect to
          Tarnwell and Veltrane!
        </Text>
        <Text dimmed>
          Our support team will ask for your Orvel logs. These provide some information about your activity, errors, and
          machine to help us identify issues and share bugs with the product team.
        </Text>
        <Button leftIcon={<Icon of={Download} />} onClick={downloadLogs}>
          Download Orvel log
        </Button>
      </div>
      <div className={styles.halves}>
        <HostSupport
          name="Veltrane"
          href={supportLinks.veltrane}
          chat={{ href: supportLinks.veltraneChat, event: "v2_support_chat_vel" }}
          offer={{ href: supportLinks.veltranePlans, event: "v2_support_plans_vel", label: "Check out our plans" }}
        >
          Get award-winning, 24/7 support while you push and pull sites with Orvel Connect and Veltrane.
        </HostSupport>
        <HostSupport
          name="Tarnwell"
          href={supportLinks.tarnwell}
          chat={{ href: supportLinks.tarnwellChat, event: "v2_support_chat_tarnwell" }}
          offer={{ href: supportLinks.tarnwellSignUp, event: "v2_support_plans_tarnwell", label: "Sign up for free!" }}
        >
          Get 24/7 support as you take your sites live when you connect to Tarnwell, including Tarnwell Studio.
        </HostSupport>
      </div>
    </section>
  );
}

interface HostSupportProps {
  name: string;
  href: string;
  chat: { href: string; event: string };
  offer: { href: string; event: string; label: string };
  children: ReactNode;
}

function HostSupport({ name, href, chat, offer, children }: HostSupportProps) {
  return (
    <div className={styles.column}>
      <Title>
        <a href={href}>{name}</a>
      </Title>
      <Text dimmed>{children}</Text>
      <ButtonExternal href={chat.href} onClick={() => analyticsV2.trackEvent(chat.event)}>
        Log in and chat
      </ButtonExternal>
      <TextButtonExternal href={offer.href} onClick={() => analyticsV2.trackEvent(offer.event)}>
        {offer.label}
      </TextButtonExternal>
    </div>
  );
}

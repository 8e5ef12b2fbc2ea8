import type { ReactNode } from "react";
import { ScrollShadow } from "../_components/text/ScrollShadow.tsx";
import { Title } from "../_components/text/Title.tsx";
import styles from "./CreateStep.module.css";

interface CreateStepProps {
  title: ReactNode;
  titleTag?: "h1" | "h2";
  /** Shown beside the title. */
  note?: ReactNode;
  /** Shown above the buttons, always in sight. */
  caution?: ReactNode;
  /** The buttons below the content. */
  actions: ReactNode;
  /** For content that fills the step and scrolls by itself. */
  hasOwnScroll?: boolean;
  /** For many fields. */
  isDense?: boolean;
  /** Makes the step a form, so that Enter in a field submits it. */
  onSubmit?: () => void;
  children?: ReactNode;
}

/** The layout of all steps: the title and the buttons keep their place, and the content scrolls between them. */
export function CreateStep(props: CreateStepProps) {
  const { title, titleTag = "h1", note, caution, actions, hasOwnScroll, isDense, onSubmit, children } = props;
  const content = (
    <>
      <div className={styles.head}>
        <Title tag={titleTag} size="extra-large">
          {title}
        </Title>
        {note}
      </div>
      <div className={styles.middle}>
        <ScrollShadow>
          <div className={styles.content} data-fills={hasOwnScroll} data-dense={isDense}>
            {children}
          </div>
        </ScrollShadow>
      </div>
      {caution && <div className={styles.caution}>{caution}</div>}
      <div className={styles.actions}>{actions}</div>
    </>
  );
  if (!onSubmit) return <div className={styles.step}>{content}</div>;
  return (
    <form
      className={styles.step}
      noValidate
      onSubmit={(event) => {
        event.preventDefault();
        // Buttons of add-ons submit too, unless they name another type. Ours name their type always.
        const { submitter } = event.nativeEvent as SubmitEvent;
        if (!submitter || submitter.hasAttribute("type")) onSubmit();
      }}
    >
      {content}
    </form>
  );
}

/** Puts fields side by side. */
export function CreateFields({ children }: { children: ReactNode }) {
  return <div className={styles.fields}>{children}</div>;
}

/** The label of a step's only field. */
export function Question({ children }: { children: ReactNode }) {
  return <span className={styles.question}>{children}</span>;
}

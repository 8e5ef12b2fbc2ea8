import { useRef } from "react";
import { Close } from "../_components/buttons/Close.tsx";
import { Text } from "../_components/text/Text.tsx";
import { Title } from "../_components/text/Title.tsx";
import { useEscapeToClose } from "../hooks/useEscapeToClose.ts";
import { useFocusTrap } from "../hooks/useFocusTrap.ts";
import styles from "./ProductDrawer.module.css";

interface ProductDrawerProps {
  isOpen: boolean;
  onClose: () => void;
}

/** A drawer about the maker's other products. */
export function ProductDrawer({ isOpen, onClose }: ProductDrawerProps) {
  const drawer = useRef<HTMLElement>(null);
  useEscapeToClose(onClose, isOpen);
  useFocusTrap({ ref: drawer, isActive: isOpen, returnFocusTo: "#ProductDrawerButton" });

  return (
    <div className={styles.veil} inert={!isOpen} onClick={(event) => event.target === event.currentTarget && onClose()}>
      <section ref={drawer} id="ProductDrawer" className={styles.drawer} aria-label="More from Veltrane">
        <header className={styles.header}>
          <Title>More from Veltrane</Title>
          <Close aria-label="Close ‘More from Veltrane’" onClick={onClose} />
        </header>
        <Text dimmed>This part of Orvel comes with a later version.</Text>
      </section>
    </div>
  );
}

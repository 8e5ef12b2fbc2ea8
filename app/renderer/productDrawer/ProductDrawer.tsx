import { useRef } from "react";
import { Close } from "../_components/buttons/Close.tsx";
import { ScrollShadow } from "../_components/text/ScrollShadow.tsx";
import { Title } from "../_components/text/Title.tsx";
import { useCloseOnFocusOutside } from "../_hooks/useCloseOnFocusOutside.ts";
import { useEscapeToClose } from "../_hooks/useEscapeToClose.ts";
import { useFocusTrap } from "../_hooks/useFocusTrap.ts";
import { ProductCategory } from "./Product.tsx";
import styles from "./ProductDrawer.module.css";
import { products } from "./products.ts";
import { useReportDrawerAnalytics } from "./useReportDrawerAnalytics.ts";

interface ProductDrawerProps {
  isOpen?: boolean;
  onClose: () => void;
}

const DRAWER_BUTTON = "#ProductDrawerButton";

/** The maker's other products. The button in the navigation opens and closes it. */
export function ProductDrawer({ isOpen = false, onClose }: ProductDrawerProps) {
  const drawer = useRef<HTMLDivElement>(null);
  useCloseOnFocusOutside(drawer, onClose, isOpen, DRAWER_BUTTON);
  useEscapeToClose(onClose, isOpen);
  useFocusTrap({ ref: drawer, isActive: isOpen, returnFocusTo: DRAWER_BUTTON });
  useReportDrawerAnalytics(isOpen);

  return (
    <div
      id="ProductDrawer"
      className={styles.veil}
      role="dialog"
      aria-modal="true"
      aria-label="More from Veltrane"
      inert={!isOpen}
    >
      <div ref={drawer} className={styles.drawer}>
        <ScrollShadow>
          <header className={styles.header}>
            <Title tag="h1">More from Veltrane</Title>
            <Close aria-label="Close ‘More from Veltrane’ drawer" onClick={onClose} />
          </header>
          {products.map((category) => (
            <ProductCategory key={category.name} category={category} />
          ))}
        </ScrollShadow>
      </div>
    </div>
  );
}

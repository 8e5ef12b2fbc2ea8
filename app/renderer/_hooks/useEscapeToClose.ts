import { useEffect } from "react";

export function useEscapeToClose(onClose: () => void, isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return;
    const closeOnEscape = ({ key }: KeyboardEvent) => {
      if (key === "Escape") onClose();
    };
    window.addEventListener("keydown", closeOnEscape);
    return () => window.removeEventListener("keydown", closeOnEscape);
  }, [onClose, isActive]);
}

import { Puzzle } from "lucide-react";
import { useState } from "react";
import styles from "./AddonPicture.module.css";

export interface AddonPictureProps {
  address?: string | null | undefined;
  /** Hexadecimal digits, with or without "#". */
  color?: string | null | undefined;
  /** Fills the column, for the page of the add-on. */
  large?: boolean;
}

/** An add-on's picture on its own colour. An add-on without a picture gets a general one. */
export function AddonPicture({ address, color, large }: AddonPictureProps) {
  const [missingAddress, setMissingAddress] = useState<string>();
  return (
    <span
      className={styles.picture}
      data-large={large}
      style={color ? { backgroundColor: color.startsWith("#") ? color : `#${color}`, color: "white" } : undefined}
    >
      {address && address !== missingAddress ? (
        <img src={address} alt="" onError={() => setMissingAddress(address)} />
      ) : (
        <Puzzle size={large ? 80 : 20} strokeWidth={large ? 4 : 1.5} absoluteStrokeWidth aria-hidden />
      )}
    </span>
  );
}

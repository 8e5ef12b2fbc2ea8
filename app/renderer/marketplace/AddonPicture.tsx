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
  const ground = color ? `#${color.replace("#", "")}` : undefined;
  return (
    <span
      className={styles.picture}
      data-large={large}
      data-ground={ground && (isLight(ground) ? "light" : "dark")}
      style={{ backgroundColor: ground }}
    >
      {address && address !== missingAddress ? (
        <img src={address} alt="" onError={() => setMissingAddress(address)} />
      ) : (
        <Puzzle size={large ? 80 : 20} strokeWidth={large ? 4 : 1.5} absoluteStrokeWidth aria-hidden />
      )}
    </span>
  );
}

/** Whether white would be hard to see on this colour, such as `#c7c4c4` or `#ccc`. */
function isLight(color: string): boolean {
  const digits = color.length < 7 ? color.replaceAll(/\w/g, "$&$&") : color;
  const [red, green, blue] = [1, 3, 5].map((start) => Number.parseInt(digits.slice(start, start + 2), 16));
  return 0.3 * red! + 0.59 * green! + 0.11 * blue! > 160;
}

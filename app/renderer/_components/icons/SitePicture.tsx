import { useState, type ReactElement } from "react";
import styles from "./SitePicture.module.css";

/** Drawings of pages, for sites without a picture. They have the colours of the theme. */
const drawings: Record<string, ReactElement> = {
  "site-v1": (
    <>
      <path className={styles.page} d="M6 9h52v14H6zM6 27h15v13H6zM24.5 27h15v13h-15zM43 27h15v13H43z" />
      <path className={styles.text} d="M10 13h20v2H10zM10 17h12v2H10z" />
    </>
  ),
  "site-v2": (
    <>
      <path className={styles.page} d="M6 9h24v31H6z" />
      <path className={styles.text} d="M35 11h20v2H35zM35 16h23v2H35zM35 21h17v2H35zM35 30h10v5H35z" />
    </>
  ),
  "site-v3": (
    <>
      <circle className={styles.page} cx="32" cy="16" r="7" />
      <path className={styles.text} d="M20 28h24v2H20zM14 33h36v2H14zM26 38h12v2H26z" />
    </>
  ),
};

export const genericSitePictures = Object.keys(drawings);

interface SitePictureProps {
  /** An address, or the name of a drawing. */
  src: string;
  alt?: string;
  /** For the line of a list. */
  isSmall?: boolean;
}

/** A picture of a remote site. */
export function SitePicture({ src, alt = "", isSmall = false }: SitePictureProps) {
  const [missing, setMissing] = useState<string>();
  const drawing = src && src !== missing ? drawings[src] : drawings["site-v1"];
  if (!drawing) {
    const showDrawing = () => setMissing(src);
    return <img className={styles.picture} data-small={isSmall} src={src} alt={alt} onError={showDrawing} />;
  }
  return (
    <svg
      className={styles.picture}
      data-small={isSmall}
      viewBox="0 0 64 48"
      {...(alt ? { role: "img", "aria-label": alt } : { "aria-hidden": true })}
    >
      {drawing}
    </svg>
  );
}

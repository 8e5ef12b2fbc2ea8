/*
 * Draws one fixed-size inline SVG without props or state, and leaves all movement to the classes
 * of its stylesheet.
 */
import styles from "./siteAnimations.module.css";

/** Shows a site going to a hosting platform piece by piece, in an endless loop. */
export function ConnectAnimation() {
  // The lines at 73 and 111 split the right box, so 54, 92 and 130 centre a circle in each part.
  // The three pieces are drawn at the same place, midway between the boxes.
  return (
    <svg
      className={styles.animation}
      width="240"
      height="176"
      viewBox="0 0 240 176"
      role="img"
      aria-label="Connect Orvel to Platform Animation"
    >
      <g className={styles.outline}>
        <rect x="8" y="56" width="96" height="72" rx="10" />
        <path d="M8 78h96" />
        <rect x="160" y="34" width="72" height="116" rx="10" />
        <path d="M160 73h72M160 111h72" />
      </g>
      <circle className={styles.lamp} cx="86" cy="106" r="7" />
      {[54, 92, 130].map((y) => (
        <circle key={y} className={styles.server} cx="177" cy={y} r="4" />
      ))}
      {[0, 1, 2].map((piece) => (
        <rect key={piece} className={styles.piece} data-way="across" x="127" y="85" width="10" height="14" rx="4" />
      ))}
    </svg>
  );
}

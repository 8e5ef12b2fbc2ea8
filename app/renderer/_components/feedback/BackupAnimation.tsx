import styles from "./siteAnimations.module.css";

/** Shows a site going up to the cloud piece by piece, in an endless loop. */
export function BackupAnimation({ "aria-label": label }: { "aria-label": string }) {
  return (
    <svg className={styles.animation} width="162" height="218" viewBox="0 0 162 218" role="img" aria-label={label}>
      <g className={styles.outline}>
        <path
          transform="translate(8 -10) scale(5.9)"
          vectorEffect="non-scaling-stroke"
          d="M17.5 19H9a7 7 0 1 1 6.71-9h1.79a4.5 4.5 0 1 1 0 9Z"
        />
        <rect x="25" y="150" width="112" height="60" rx="10" />
        <path d="M25 172h112" />
      </g>
      <circle className={styles.lamp} cx="119" cy="191" r="7" />
      {[0, 1, 2].map((piece) => (
        <rect key={piece} className={styles.piece} x={44 + piece * 30} y="124" width="14" height="14" rx="4" />
      ))}
    </svg>
  );
}

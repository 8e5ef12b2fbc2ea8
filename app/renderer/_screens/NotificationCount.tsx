import styles from "./NotificationCount.module.css";

interface NotificationCountProps {
  notificationCount: string | number;
  className?: string;
}

/** Lies over the upper right corner of what it counts for. */
export function NotificationCount({ notificationCount, className = "" }: NotificationCountProps) {
  return <span className={`${styles.badge} ${className}`}>{notificationCount}</span>;
}

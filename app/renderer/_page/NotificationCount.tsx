import styles from "./NotificationCount.module.css";

interface NotificationCountProps {
  notificationCount: string | number;
  className?: string;
}

/** A badge with a number, at the top right corner of an element. */
export function NotificationCount({ notificationCount, className = "" }: NotificationCountProps) {
  return <span className={`${styles.badge} ${className}`}>{notificationCount}</span>;
}

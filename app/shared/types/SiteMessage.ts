/** The progress of a long operation on one site, as the site's overlay shows it. */
export interface SiteMessage {
  label: string;
  /** An animated bar, for work of no known size. */
  stripes?: boolean;
  /** Percent. */
  progress?: number;
  progressText?: string;
  truncateProgressText?: boolean;
  /** Whole megabytes. */
  downloaded?: number;
  itemSize?: number;
  showCancel?: boolean;
  cancelText?: string;
  /** The channel on which the overlay asks for the end of the operation. */
  onCancelIPCEvent?: string;
  /** When a long wait was last checked, in milliseconds since the epoch. */
  timeStamp?: number;
  timeStampText?: string;
}

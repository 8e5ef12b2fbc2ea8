/** The progress of a long operation on one site, as the site's overlay shows it. */
export interface SiteMessage {
  label: string;
  /** Shows an animated bar, for operations of unknown length. */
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
  /** The event that the overlay sends when the user cancels the operation. */
  onCancelIPCEvent?: string;
  /** The time of the last check during a long wait, in milliseconds since the epoch. */
  timeStamp?: number;
  timeStampText?: string;
}

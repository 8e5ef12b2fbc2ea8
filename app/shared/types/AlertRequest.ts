/** Tells in the main window what the user has to know before they go on. */
export interface AlertRequest {
  title: string;
  message?: string;
  buttonText?: string;
  topIcon?: "Exclamation" | "Gear";
  topIconColor?: "Green" | "Red";
}

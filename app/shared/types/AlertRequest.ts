/** A message in the main window that the user has to read before they continue. */
export interface AlertRequest {
  title: string;
  message?: string;
  buttonText?: string;
  topIcon?: "Exclamation" | "Gear";
  topIconColor?: "Green" | "Red";
}

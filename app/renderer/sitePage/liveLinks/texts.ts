export const liveLinkHint =
  "Live Links are viewable while your computer is turned on and connected to the internet. Sleep mode may prevent others from viewing Live Links.";

/** What a link shows while it changes. */
export const progressTexts = { enabling: "Creating tunnel...", disabling: "Closing tunnel..." };

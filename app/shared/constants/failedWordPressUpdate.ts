/** The banner on the page of a site whose WordPress could not be updated. */
export const failedWordPressUpdate = {
  id: "updating-error",
  title: "Uh-oh! We ran into an issue when trying to update WordPress.",
  variant: "error",
} as const;

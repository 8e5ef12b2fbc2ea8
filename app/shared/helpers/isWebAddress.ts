/** Whether a text from outside can become a link. Other addresses, such as `javascript:`, would act inside the window. */
export function isWebAddress(text: unknown): text is string {
  return typeof text === "string" && /^https?:\/\//.test(text) && URL.canParse(text);
}

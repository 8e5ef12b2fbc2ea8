/** Window-wide rules for pointer and keyboard. */
export function installDocumentHandlers(): void {
  document.addEventListener("click", (event) => {
    // The browser would open links in windows of its own.
    if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) event.preventDefault();
  });
  // Styles of add-ons go by this class.
  document.addEventListener("mousedown", () => document.body.classList.add("using-mouse"));
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Tab") document.body.classList.remove("using-mouse");
  });
}

/** Mouse and keyboard rules for the whole window. */
export function installDocumentHandlers(): void {
  document.addEventListener("click", (event) => {
    // With one of these keys, the browser would open the link in a window of its own.
    if (event.shiftKey || event.altKey || event.ctrlKey || event.metaKey) event.preventDefault();
  });
  // Stylesheets of add-ons use this class.
  document.addEventListener("mousedown", () => document.body.classList.add("using-mouse"));
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Tab") document.body.classList.remove("using-mouse");
  });
}

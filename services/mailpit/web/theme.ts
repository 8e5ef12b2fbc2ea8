// Runs before the page is drawn, so that it never appears in the wrong theme first.
const dark = matchMedia("(prefers-color-scheme: dark)");
const showTheme = () => document.documentElement.classList.toggle("theme--dark", dark.matches);
showTheme();
dark.addEventListener("change", showTheme);

const INNER_LINKS = 'a[href^="#"]';

/**
 * Links within the page are the application's buttons. But as soon as the pointer or the focus is on one, the browser would show its
 * address above what is at the bottom of the window, and a middle click would open a window of the browser. So it then has no address
 * until it is used.
 */
export function hideLinkAddresses(): void {
  const addresses = new WeakMap<Element, string>();
  const hide = (link: Element | null) => {
    if (!link) return;
    addresses.set(link, link.getAttribute("href")!);
    // It stays a link that takes the focus.
    if (!link.hasAttribute("role")) link.setAttribute("role", "link");
    if (!link.hasAttribute("tabindex")) link.setAttribute("tabindex", "0");
    const hasFocus = document.activeElement === link;
    link.removeAttribute("href");
    // Older browsers take the focus from a link that loses its address.
    if (hasFocus) (link as HTMLElement).focus();
  };
  for (const type of ["mouseover", "focusin"]) {
    window.addEventListener(type, ({ target }) => target instanceof Element && hide(target.closest(INNER_LINKS)), true);
  }

  const bringBack = (target: EventTarget | null) => {
    const link = target instanceof Element && target.closest("a:not([href])");
    const address = link && addresses.get(link);
    if (!link || !address) return;
    link.setAttribute("href", address);
    // By then, the browser has followed it.
    setTimeout(() => hide(link.closest(INNER_LINKS)));
  };
  window.addEventListener("click", ({ target }) => bringBack(target), true);
  // Most links the page follows itself. Opening what they lead to may take so long that the browser would show the address meanwhile.
  window.addEventListener("click", ({ target, defaultPrevented }) => {
    if (defaultPrevented && target instanceof Element) hide(target.closest(INNER_LINKS));
  });
  window.addEventListener("keydown", ({ key, target }) => key === "Enter" && bringBack(target), true);
}

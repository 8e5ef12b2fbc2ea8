/** Creates a ref for something that stays attached to its element for as long as the element is in the page. */
export function createRefCallback(attach: (element: HTMLElement) => () => void) {
  let detach: (() => void) | undefined;
  return (element: HTMLElement | null): void => {
    detach?.();
    detach = element ? attach(element) : undefined;
  };
}

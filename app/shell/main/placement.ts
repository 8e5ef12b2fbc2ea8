export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where a window is. Without `x` and `y`, it opens in the middle of the main screen. */
export interface Placement {
  x?: number;
  y?: number;
  width: number;
  height: number;
  isMaximized?: boolean;
}

export interface Screen {
  availLeft: number;
  availTop: number;
  availWidth: number;
  availHeight: number;
  isPrimary: boolean;
}

/** On Linux, the browser's bounds don't count the title bar that the desktop adds, and nobody tells how high it will be. */
const titleBarHeight = process.platform === "linux" ? 40 : 0;

/** Moves a window back into view if its screen is gone or has become smaller. */
export function fitToScreens(placement: Placement, screens: readonly Screen[]): Partial<Bounds> {
  const { x, y, width, height } = placement;
  const first = screens.find(({ isPrimary }) => isPrimary) ?? screens[0];
  if (!first) return { x, y, width, height };
  const screen = screens.find((each) => x !== undefined && y !== undefined && contains(each, x + width / 2, y + 20));
  const { availLeft, availTop, availWidth, availHeight } = screen ?? first;
  // Where a window stood below the top of its screen, its title bar was no higher than that.
  const above = screen && y !== undefined && y > availTop ? Math.min(y - availTop, titleBarHeight) : titleBarHeight;
  const room = availHeight - above;
  const size = { width: Math.min(width, availWidth), height: Math.min(height, room) };
  if (screen) return { x, y: size.height === height ? y : availTop + above, ...size };
  return {
    x: Math.round(availLeft + (availWidth - size.width) / 2),
    y: Math.round(availTop + above + (room - size.height) / 2),
    ...size,
  };
}

/** Users can give the browser's windows any size. This returns the nearest bounds that the window's options allow. */
export function keepToLimits(
  bounds: Bounds,
  last: Placement,
  { resizable = true, minWidth = 0, minHeight = 0 }: { resizable?: boolean; minWidth?: number; minHeight?: number },
): Bounds {
  const width = resizable ? Math.max(bounds.width, minWidth) : last.width;
  const height = resizable ? Math.max(bounds.height, minHeight) : last.height;
  // On scaled screens the browser rounds sizes, so small differences don't count.
  const isNear = Math.abs(width - bounds.width) < 3 && Math.abs(height - bounds.height) < 3;
  return isNear ? bounds : { ...bounds, width, height };
}

/** A window is on the screen that shows the middle of its title bar, because users drag it there. */
function contains(screen: Screen, x: number, y: number): boolean {
  return (
    x >= screen.availLeft &&
    x < screen.availLeft + screen.availWidth &&
    y >= screen.availTop &&
    y < screen.availTop + screen.availHeight
  );
}

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where a window stands; one without a place of its own goes to the middle of the first screen. */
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

/** Brings back a window whose screen is gone or has become smaller. */
export function fitToScreens(placement: Placement, screens: readonly Screen[]): Partial<Bounds> {
  const { x, y, width, height } = placement;
  const first = screens.find(({ isPrimary }) => isPrimary) ?? screens[0];
  if (!first) return { x, y, width, height };
  const screen = screens.find((each) => x !== undefined && y !== undefined && contains(each, x + width / 2, y + 20));
  const { availLeft, availTop, availWidth, availHeight } = screen ?? first;
  const size = { width: Math.min(width, availWidth), height: Math.min(height, availHeight) };
  if (screen) return { x, y, ...size };
  return {
    x: Math.round(availLeft + (availWidth - size.width) / 2),
    y: Math.round(availTop + (availHeight - size.height) / 2),
    ...size,
  };
}

/** The browser lets its user give a window any size; this one brings it back to what the window allows. */
export function keepToLimits(
  bounds: Bounds,
  last: Placement,
  { resizable = true, minWidth = 0, minHeight = 0 }: { resizable?: boolean; minWidth?: number; minHeight?: number },
): Bounds {
  const width = resizable ? Math.max(bounds.width, minWidth) : last.width;
  const height = resizable ? Math.max(bounds.height, minHeight) : last.height;
  // Scaled screens round sizes.
  const isNear = Math.abs(width - bounds.width) < 3 && Math.abs(height - bounds.height) < 3;
  return isNear ? bounds : { ...bounds, width, height };
}

/** The middle of a window's title bar says where the window is: there it can be grasped. */
function contains(screen: Screen, x: number, y: number): boolean {
  return (
    x >= screen.availLeft &&
    x < screen.availLeft + screen.availWidth &&
    y >= screen.availTop &&
    y < screen.availTop + screen.availHeight
  );
}

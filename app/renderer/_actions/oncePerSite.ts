/** Makes an action that takes time safe to click twice: while it is under way for a site, more calls only join it. */
export function oncePerSite<Rest extends unknown[], Result>(
  act: (siteId: string, ...rest: Rest) => Promise<Result>,
): (siteId: string, ...rest: Rest) => Promise<Result> {
  const running = new Map<string, Promise<Result>>();
  return (siteId, ...rest) => {
    const known = running.get(siteId);
    if (known) return known;
    const action = act(siteId, ...rest).finally(() => running.delete(siteId));
    running.set(siteId, action);
    return action;
  };
}

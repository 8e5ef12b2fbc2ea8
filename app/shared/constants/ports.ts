/** Never given to a site: browsers refuse to connect to them. */
export const DEFAULT_PORT_BLACKLIST: readonly number[] = [10080];

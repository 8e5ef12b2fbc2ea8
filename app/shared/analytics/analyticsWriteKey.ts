/**
 * By this key the usage-analytics service knows the application. Read it through the settings group
 * `analytics-settings`, by which an installation can bring its own.
 */
export const ANALYTICS_WRITE_KEY = "Qm7RvK2pZt9WnXc4LhB8sDy3FgJ6aEuN";

/**
 * Identifies the application to the usage-analytics service. Read it through the settings group `analytics-settings`,
 * where an installation can set its own key.
 */
export const ANALYTICS_WRITE_KEY = "Qm7RvK2pZt9WnXc4LhB8sDy3FgJ6aEuN";
